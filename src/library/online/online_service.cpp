#include "library/online/online_service.h"

#include "foundation/encodings/base64_codec.h"
#include "platform/system/text.h"

namespace {

// With its port; empty unless the address begins with "https://".
std::wstring_view SecureHostOf(std::wstring_view address)
{
    constexpr std::wstring_view scheme = L"https://";
    if (!EqualsIgnoreCase(address.substr(0, scheme.size()), scheme))
        return {};
    address.remove_prefix(scheme.size());
    return address.substr(0, address.find_first_of(L"/?#"));
}

} // namespace

OnlineService& GetOnlineService()
{
    static OnlineService service{ONLINE_SERVICE_ADDRESS, ORDER_PASSWORD, UPDATE_SERVER_ADDRESS, VIDEO_SITE_HOST};
    return service;
}

std::string BuildLoginToken(std::wstring_view user_name, std::wstring_view password)
{
    if (password.empty())
        return {};
    const size_t length = ToUtf16(password).size() / 2 + password_length_addend;
    return CVX_Base64Codec::Encode("s1@" + ToUtf8(user_name) + ":s2@" + ToUtf8(password) + ":s4@" +
                                   std::to_string(length));
}

std::wstring AddSignInQuery(std::wstring_view address, std::string_view token)
{
    const std::wstring_view host = SecureHostOf(address), page = address.substr(0, address.find(L'#'));
    const bool is_trusted = !host.empty() && EqualsIgnoreCase(host, SecureHostOf(GetOnlineService().address));
    return std::wstring(page)
        .append(page.find(L'?') == page.npos ? L"?" : L"&")
        .append(is_trusted && !token.empty() ? FromUtf8(token) : L"app=vorn")
        .append(address.substr(page.size()));
}
