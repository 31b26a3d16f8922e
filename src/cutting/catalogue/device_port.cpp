#include "cutting/catalogue/device_port.h"

#include "foundation/settings/registry_key.h"
#include "foundation/xml/attributes.h"
#include "platform/system/format.h"

namespace {

constexpr const wchar_t* kind_words[] = {L"usb",      L"serial", L"bluetooth",   L"parallel", L"printer", L"localnet",
                                         L"airprint", L"tcp",    L"bluetoothle", L"file",     L"usb"};

// Kinds of later versions go by the first word.
const wchar_t* GetRegistryWord(ConnectionKind kind)
{
    const bool own_word = kind <= ConnectionKind::LocalNetwork || kind == ConnectionKind::BluetoothLe;
    return own_word ? kind_words[static_cast<size_t>(kind)] : kind_words[0];
}

} // namespace

void CVX_DevicePort::Assign(const CVX_DevicePort& other)
{
    const uint64_t address = bluetooth_address;
    *this = other;
    bluetooth_address = address;
}

bool CVX_DevicePort::HasTarget() const
{
    switch (kind) {
    case ConnectionKind::Tcp: return !path.empty();
    case ConnectionKind::Printer: return !name.empty();
    default: return number > 0;
    }
}

std::wstring CVX_DevicePort::FormatDisplayName() const
{
    if (kind == ConnectionKind::Printer)
        return name.empty() ? L"<>" : name;
    const std::wstring port = Format(kind == ConnectionKind::Parallel ? L"LPT%d" : L"COM%d", number);
    return name.empty() ? port : Format(L"%s (%s)", port, name);
}

void CVX_DevicePort::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("<devport");
    WriteAttribute(writer, "t", kind, kind_words);
    WriteAttribute(writer, "p", number);
    WriteAttribute(writer, "path", path);
    WriteAttribute(writer, "n", name);
    writer.AppendRaw(" />\n");
}

void CVX_DevicePort::ReadXml(const CVX_XmlElement& element)
{
    // "usb" is written for the bridge server, too, and read as USB.
    ReadAttribute(element, "t", kind, std::span(kind_words).first(static_cast<size_t>(ConnectionKind::BridgeServer)));
    ReadAttribute(element, "p", number);
    std::wstring text;
    if (ReadAttribute(element, "path", text) && !text.empty())
        path = text;
    if (ReadAttribute(element, "n", text) && !text.empty())
        name = text;
}

void CVX_DevicePort::SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const
{
    const wchar_t* word = GetRegistryWord(kind);
    key.WriteNumber(Format(L"%s_last_com_port_%s", prefix, word), number);
    key.WriteString(Format(L"%s_last_bsd_path_%s", prefix, word), path);
    key.WriteString(Format(L"%s_last_name_%s", prefix, word), name);
}
