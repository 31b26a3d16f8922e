#include "devices/network/network_transports.h"

#include "cutting/catalogue/cutter.h"
#include "devices/network/commands.h"
#include "devices/network/network_server.h"
#include "foundation/user_folders.h"
#include "foundation/xml/writer.h"
#include "platform/system/clock.h"

#include <utility>

namespace {

constexpr size_t print_server_piece = 64;

CVX_FilePath GetSessionFile()
{
    return GetTempFilePath(L"cutsession.xml", true);
}

std::optional<ServiceAddress> Resolve(const CVX_LocalNetworkServer* server, const CVX_DevicePort& port)
{
    return server ? server->ResolveService(port.path) : std::nullopt;
}

// False when the connection fails, when the other end takes nothing for ten seconds, and on a cancel that comes
// before the last byte is written.
bool SendAll(Channel& channel, std::string_view bytes, const CancelCheck& is_cancelled, size_t piece_size = SIZE_MAX)
{
    constexpr uint64_t patience = 10'000;
    uint64_t deadline = GetTickCount64() + patience;
    for (size_t least_left = SIZE_MAX; GetTickCount64() < deadline;) {
        if (!bytes.empty() && is_cancelled && is_cancelled())
            return false;
        const Transfer result = bytes.empty() ? channel.Drain() : channel.Write(bytes.substr(0, piece_size));
        if (result.error || (bytes.empty() && result.count == 0))
            return !result.error;
        if (bytes.empty() ? result.count < std::exchange(least_left, result.count) : result.count > 0)
            deadline = GetTickCount64() + patience;
        else
            Sleep(10);
        bytes.remove_prefix(std::min(result.count, bytes.size()));
    }
    return false;
}

} // namespace

// ---- Another computer ----

LocalNetworkTransport::LocalNetworkTransport(const CVX_VornCutter& owner) : owner_(owner) {}

LocalNetworkTransport::~LocalNetworkTransport() = default;

bool LocalNetworkTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    const std::optional<ServiceAddress> peer = Resolve(local_network_servers.peers.get(), port_);
    if (!peer || !Keep(GetNetwork().Connect(peer->host, peer->port)))
        return false;
    session_ = std::make_unique<CVX_XmlWriter>();
    if (!CreateProductTempFolder() || !session_->Open(GetSessionFile(), {.header = true}, true)) {
        Close();
        return false;
    }
    session_->AppendRaw("<vorn_cut_session>\n");
    owner_.WriteCutterXml(*session_);
    return true;
}

bool LocalNetworkTransport::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    if (!session_)
        return false;
    session_->AppendRaw("<data c=\"");
    session_->WriteBase64(bytes.data(), static_cast<int>(bytes.size()));
    session_->AppendRaw("\" />\n");
    written = bytes.size();
    return true;
}

bool LocalNetworkTransport::Read(std::span<char>, size_t& read)
{
    read = 0;
    return false;
}

bool LocalNetworkTransport::FinishJob(const CancelCheck& is_cancelled)
{
    const std::unique_ptr<CVX_XmlWriter> session = std::move(session_);
    if (!session || !session->AppendRaw("</vorn_cut_session>").Close())
        return false;
    const std::optional<std::string> document = GetSessionFile().ReadAll();
    if (!document || document->size() > LocalNetworkCommandReader::longest_payload)
        return false;

    std::string commands;
    if (!settings_.password.empty()) {
        CVX_VornLocalNetworkCommand_Auth pairing;
        pairing.Compute(settings_.password);
        commands = FrameCommand(NetworkCommand::Auth, pairing.code + pairing.digest);
    }
    return SendAll(*channel_, commands + FrameCommand(NetworkCommand::CutJob, *document), is_cancelled);
}

bool LocalNetworkTransport::Close()
{
    session_.reset();
    return Transport::Close();
}

// ---- A print server ----

bool AirPrintTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    job_.clear();
    sent_ = 0;
    const std::optional<ServiceAddress> server = Resolve(local_network_servers.print_servers.get(), port_);
    for (int32_t port : {9100, 9101, 9202}) {
        if (server && Keep(GetNetwork().Connect(server->host, port)))
            return true;
    }
    return false;
}

bool AirPrintTransport::Write(std::string_view bytes, size_t& written)
{
    written = channel_ ? bytes.size() : 0;
    job_ += bytes.substr(0, written);
    return channel_ != nullptr;
}

bool AirPrintTransport::Read(std::span<char>, size_t& read)
{
    read = 0;
    return false;
}

bool AirPrintTransport::Drain(size_t& waiting)
{
    const uint64_t end = GetTickCount64() + Channel::longest_write;
    for (size_t taken = 1; sent_ < job_.size(); sent_ += taken) {
        waiting = job_.size() - sent_;
        if (taken == 0 || GetTickCount64() >= end)
            return true;
        if (!Transport::Write(std::string_view(job_).substr(sent_, print_server_piece), taken))
            return false;
    }
    return Transport::Drain(waiting);
}

bool AirPrintTransport::FinishJob(const CancelCheck& is_cancelled)
{
    const std::string_view rest = std::string_view(job_).substr(std::exchange(sent_, job_.size()));
    return channel_ && SendAll(*channel_, rest, is_cancelled, print_server_piece);
}

bool AirPrintTransport::DropUnsent()
{
    if (sent_ == 0) {
        job_.clear();
        return false;
    }
    const size_t next_move = job_.find(";P", sent_ - 1); // all machines behind print servers speak HPGL
    if (next_move == std::string::npos)
        return false;
    job_.resize(next_move + 1);
    return true;
}
