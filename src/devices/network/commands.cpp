#include "devices/network/commands.h"

#include "cutting/catalogue/cutter_list.h"
#include "foundation/crypto/sha256.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/xml/stream_reader.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <charconv>
#include <random>
#include <utility>

namespace {

constexpr std::string_view prefix = "cmd:";
constexpr std::string_view cut_job_name = "cutjob", auth_name = "auth";

template<class Number>
std::optional<Number> ReadDigits(std::string_view text)
{
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

} // namespace

std::string FrameCommand(NetworkCommand command, std::string_view payload)
{
    std::string frame(prefix);
    frame += command == NetworkCommand::CutJob ? cut_job_name : auth_name;
    frame += ';' + std::to_string(payload.size()) + ';';
    return frame += payload;
}

// ---- The reader ----

void LocalNetworkCommandReader::Feed(std::string_view chunk, const Handler& on_command)
{
    constexpr size_t shortest_start = 6;
    if (chunk.size() >= shortest_start && chunk.starts_with(prefix))
        Enter(State::Prefix);
    while (state_ != State::Idle && (!chunk.empty() || (state_ == State::Payload && missing_ == 0))) {
        if (state_ == State::Prefix) {
            ReadPrefix(chunk);
        } else if (state_ == State::Name) {
            if (ReadToken(chunk))
                TakeName();
        } else if (state_ == State::Length) {
            if (ReadToken(chunk))
                TakeLength();
        } else if (missing_ > 0) {
            const std::string_view part = chunk.substr(0, missing_);
            if (command_)
                collected_ += part;
            missing_ -= part.size();
            chunk.remove_prefix(part.size());
        } else {
            std::string payload = std::move(collected_);
            Enter(chunk.empty() ? State::Idle : State::Prefix);
            if (command_)
                on_command(*command_, std::move(payload));
        }
    }
}

void LocalNetworkCommandReader::Enter(State state)
{
    state_ = state;
    std::string().swap(collected_);
}

void LocalNetworkCommandReader::ReadPrefix(std::string_view& chunk)
{
    collected_ += chunk.front();
    chunk.remove_prefix(1);
    if (collected_ == prefix)
        Enter(State::Name);
    else if (!prefix.starts_with(collected_))
        Enter(State::Idle);
}

bool LocalNetworkCommandReader::ReadToken(std::string_view& chunk)
{
    constexpr size_t longest_token = 35;
    const char next = chunk.front();
    chunk.remove_prefix(1);
    if (next == ';')
        return true;
    collected_ += next;
    if (collected_.size() > longest_token)
        Enter(State::Idle);
    return false;
}

void LocalNetworkCommandReader::TakeName()
{
    command_.reset();
    if (collected_ == cut_job_name)
        command_ = NetworkCommand::CutJob;
    else if (collected_ == auth_name)
        command_ = NetworkCommand::Auth;
    Enter(State::Length);
}

void LocalNetworkCommandReader::TakeLength()
{
    missing_ = ReadDigits<size_t>(collected_).value_or(SIZE_MAX);
    if (missing_ > longest_payload)
        return Enter(State::Idle);
    if (command_ && !is_wanted(*command_, missing_))
        command_.reset();
    Enter(State::Payload);
}

// ---- Pairing ----

bool CVX_VornLocalNetworkCommand_Auth::Parse(std::string_view payload)
{
    constexpr size_t code_size = 4, shortest = 10;
    if (payload.size() < shortest)
        return false;
    code = payload.substr(0, code_size);
    digest = payload.substr(code_size);
    return true;
}

void CVX_VornLocalNetworkCommand_Auth::Compute(std::wstring_view password, uint32_t chosen_code)
{
    const uint32_t number = chosen_code ? chosen_code : std::random_device()() % 9000 + 1000;
    code = std::to_string(number);
    digest = Sha256HexWide(Format(L"%u%u%s", number, number + 1, password));
}

bool CVX_VornLocalNetworkCommand_Auth::Verify(std::wstring_view password) const
{
    const uint32_t number = ReadDigits<uint32_t>(code).value_or(0);
    if (number == 0)
        return false;
    CVX_VornLocalNetworkCommand_Auth expected;
    expected.Compute(password, number);
    if (digest.size() != expected.digest.size())
        return false;
    int difference = 0; // all of it is compared, so that the time tells nothing
    for (size_t i = 0; i < digest.size(); i++)
        difference |= digest[i] ^ expected.digest[i];
    return difference == 0;
}

// ---- Cut sessions ----

namespace {

void ReadCutter(const CVX_XmlSaxElement& element, CVX_VornLocalNetworkCommand_CutJob& job)
{
    const char* key = element.FindAttribute("company");
    if (!key)
        return;
    const CVX_VornCutterList* catalogue = FindCutterList(CVX_VornCutterList::catalogue);
    job.cutter = catalogue ? catalogue->FindByKey(FromUtf8(key)) : nullptr;
    const char* model = element.FindAttribute("model");
    job.model = FromUtf8(model ? model : "");
}

} // namespace

bool CVX_VornLocalNetworkCommand_CutJob::Parse(std::string_view payload)
{
    *this = {};
    CVX_XmlReaderSAX reader;
    if (!reader.OpenMemory(payload))
        return false;
    bool in_session = false;
    while (const CVX_XmlSaxElement* element = reader.NextElement()) {
        if (reader.GetDepth() == 2)
            in_session = element->IsNamed("vorn_cut_session");
        if (reader.GetDepth() != 3 || !in_session)
            continue;
        if (element->IsNamed("cutter")) {
            ReadCutter(*element, *this);
            in_session = cutter != nullptr;
        }
        const char* data = element->IsNamed("data") ? element->FindAttribute("c") : nullptr;
        if (std::string block = CVX_Base64Codec::Decode(data ? data : ""); !block.empty())
            blocks.push_back(std::move(block));
    }
    return reader.IsWhole();
}
