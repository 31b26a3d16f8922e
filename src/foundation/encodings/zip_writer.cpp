/*
 * Writes ZIP archives file by file through a FileReplacement. Create opens the target, Add writes
 * a header, the data and then the header again with its final values, and Close writes the
 * directory from the remembered entries and an end record before it commits. `error_` governs the
 * order of calls: it is Success only between a successful Create and Close, and a failed write
 * stays in it, so that a later Add just reports it and Close discards the archive. Entries share
 * one compressor, which is reset between them.
 */
#include "foundation/encodings/zip_writer.h"

#include "foundation/encodings/bit_stream.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <sys/stat.h>
#include <utility>
#include <zlib.h>

namespace {

constexpr size_t block_size = 16384;
constexpr uint64_t largest_size = UINT32_MAX - 1; // the last value stands for "see elsewhere"
constexpr size_t most_entries = UINT16_MAX;

constexpr uint16_t stored = 0, deflated = 8;
constexpr uint16_t flag_utf8 = 0x800;
constexpr uint16_t times_tag = 0x5455; // "UT"

// Files that are compressed already.
bool IsStored(std::wstring_view name)
{
    // Only the last extension counts: "a.tar.gz" is stored.
    size_t dot = name.rfind(L'.');
    if (dot == name.npos)
        return false;
    constexpr std::wstring_view packed[] = {L".Z", L".zip", L".zoo", L".arc", L".lzh", L".arj", L".gz", L".tgz"};
    return std::any_of(std::begin(packed), std::end(packed),
                       [&](std::wstring_view extension) { return EqualsIgnoreCase(name.substr(dot), extension); });
}

// A program of the DOS family, which other systems are told to be executable.
bool IsProgram(std::FILE* file)
{
    auto read = [file](long position, auto& value) {
        return std::fseek(file, position, SEEK_SET) == 0 && std::fread(&value, sizeof value, 1, file) == 1;
    };
    char magic[2] = {};
    uint32_t header = 0;
    char signature[2] = {};
    // An old program begins with "MZ" and holds at 60 the place of a newer header, whose first two
    // bytes decide. Each step runs only when the one before it succeeded.
    bool program = read(0, magic) && std::memcmp(magic, "MZ", 2) == 0 && read(60, header) && read(header, signature);
    // AddData reads on from here, so the file must stand at its start; rewind also clears the
    // error mark that AddData asks for at the end.
    std::rewind(file);
    constexpr std::string_view known[] = {"MZ", "NE", "LE", "PE"};
    return program && std::find(std::begin(known), std::end(known), std::string_view(signature, 2)) != std::end(known);
}

uint32_t Attributes(const struct statx& status, bool program)
{
    bool writable = status.stx_mode & S_IWUSR;
    constexpr uint32_t archive = 0x20, read_only = 0x01;
    constexpr uint32_t unix_file = 0x80000000, unix_read = 0x01000000, unix_write = 0x00800000, unix_run = 0x00400000;
    // The upper 16 bits are the Unix mode, the lower ones the DOS attributes. A writable file that
    // is no program gets 0x81800020.
    return archive | unix_file | unix_read | (writable ? unix_write : read_only) | (program ? unix_run : 0);
}

struct DosTime {
    uint16_t date = 1 << 5 | 1; // the first that it can express
    uint16_t time = 0;
};

DosTime ToDosTime(time_t seconds)
{
    std::tm parts = {};
    // The year has 7 bits from 1980 on, so 2107 is the last; other times fall back to the default.
    if (!gmtime_r(&seconds, &parts) || parts.tm_year < 80 || parts.tm_year > 80 + 127)
        return {};
    // Seconds are halved to fit 5 bits: 13:45:31 becomes 13 << 11 | 45 << 5 | 15 and reads back as
    // 13:45:30.
    return {static_cast<uint16_t>((parts.tm_year - 80) << 9 | (parts.tm_mon + 1) << 5 | parts.tm_mday),
            static_cast<uint16_t>(parts.tm_hour << 11 | parts.tm_min << 5 | parts.tm_sec / 2)};
}

} // namespace

struct CVX_ZipWriter::Entry {
    std::string name;
    uint16_t flags = 0, method = deflated;
    DosTime written;
    uint32_t modified = 0, accessed = 0, created = 0; // seconds since 1970
    uint32_t attributes = 0;
    uint32_t checksum = 0;
    // 64 bits wide, so that AddData sees a size pass the limit before it is cut to the 32 bits of
    // the header.
    uint64_t size = 0, packed_size = 0;
    uint64_t offset = 0;

    // What the headers before the data and in the directory have in common.
    void WriteFields(CVX_BitStream& out, uint16_t extra_size) const
    {
        constexpr uint16_t version_needed = 20;
        out.WriteUInt16(version_needed);
        out.WriteUInt16(flags);
        out.WriteUInt16(method);
        out.WriteUInt16(written.time);
        out.WriteUInt16(written.date);
        out.WriteUInt32(checksum);
        out.WriteUInt32(static_cast<uint32_t>(packed_size));
        out.WriteUInt32(static_cast<uint32_t>(size));
        out.WriteUInt16(static_cast<uint16_t>(name.size()));
        out.WriteUInt16(extra_size);
    }

    std::string LocalHeader() const
    {
        CVX_BitStreamLittleEndian out;
        out.WriteBytes("PK\x03\x04");
        // 4 bytes of tag and length, 1 of flags and 3 times 4 for the times. The length doesn't
        // depend on the values, so the second header covers the first exactly: 52 bytes for the
        // name "a.txt".
        WriteFields(out, 17);
        out.WriteBytes(name);
        out.WriteUInt16(times_tag);
        out.WriteUInt16(13);
        out.WriteByte(7); // all three times
        out.WriteUInt32(modified);
        out.WriteUInt32(accessed);
        out.WriteUInt32(created);
        return out.Finish();
    }

    std::string DirectoryHeader() const
    {
        CVX_BitStreamLittleEndian out;
        out.WriteBytes("PK\x01\x02");
        out.WriteUInt16(0x0B17); // made by
        WriteFields(out, 9);
        out.WriteUInt16(0); // comment
        out.WriteUInt16(0); // disk
        out.WriteUInt16(0); // internal attributes
        out.WriteUInt32(attributes);
        out.WriteUInt32(static_cast<uint32_t>(offset));
        out.WriteBytes(name);
        out.WriteUInt16(times_tag);
        out.WriteUInt16(5);
        // Names the times of the local header; here only the modified one follows, which makes 5
        // bytes.
        out.WriteByte(7);
        out.WriteUInt32(modified);
        return out.Finish();
    }
};

CVX_ZipWriter::CVX_ZipWriter() = default;

CVX_ZipWriter::~CVX_ZipWriter()
{
    if (compressor_)
        deflateEnd(compressor_.get());
}

CVX_ZipWriter::Result CVX_ZipWriter::Create(const CVX_FilePath& archive)
{
    entries_.clear();
    error_ = file_.Open(archive.GetPath()) ? Result::Success : Result::CannotOpen;
    return error_;
}

CVX_ZipWriter::Result CVX_ZipWriter::Add(std::wstring_view entry_name, const CVX_FilePath& source)
{
    // A bad argument or an unreadable source below isn't kept in `error_`, so the archive can take
    // further entries after it.
    if (error_ != Result::Success)
        return error_ == Result::AlreadyClosed ? Result::AlreadyClosed : Result::EarlierError;

    std::wstring name(entry_name);
    std::replace(name.begin(), name.end(), L'\\', L'/');
    Entry entry;
    entry.name = ToUtf8(name);
    if (name.empty() || entry.name.size() > UINT16_MAX || source.IsEmpty())
        return Result::BadArgument;
    // The sizes differ once a character takes more than one byte: "é" is one character but two
    // bytes.
    if (entry.name.size() != name.size())
        entry.flags = flag_utf8;
    if (IsStored(name))
        entry.method = stored;

    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(NativePath(source.GetPath()).c_str(), "rbe"),
                                                         std::fclose);
    struct statx status = {};
    // Asks the open file itself, so the status belongs to what is read. Folders can be opened for
    // reading too and are refused here.
    if (!file || statx(fileno(file.get()), "", AT_EMPTY_PATH, STATX_BASIC_STATS | STATX_BTIME, &status) != 0 ||
        !S_ISREG(status.stx_mode))
        return Result::CannotOpen;
    bool knows_birth = status.stx_mask & STATX_BTIME;
    entry.written = ToDosTime(status.stx_mtime.tv_sec);
    entry.modified = static_cast<uint32_t>(status.stx_mtime.tv_sec);
    entry.accessed = static_cast<uint32_t>(status.stx_atime.tv_sec);
    entry.created = knows_birth ? static_cast<uint32_t>(status.stx_btime.tv_sec) : entry.modified;
    entry.attributes = Attributes(status, IsProgram(file.get()));

    if (entries_.size() == most_entries || status.stx_size > largest_size || !AddData(entry, file.get()))
        return error_ = Result::WriteFailed;
    entries_.push_back(std::move(entry));
    return Result::Success;
}

// The header in front of the data is written twice: its sizes and checksum are known only afterwards.
bool CVX_ZipWriter::AddData(Entry& entry, std::FILE* source)
{
    entry.offset = file_.Position();
    if (!file_.Write(entry.LocalHeader()))
        return false;
    uint64_t start = file_.Position();
    if (compressor_ && deflateReset(compressor_.get()) != Z_OK)
        return false;

    std::array<char, block_size> block;
    bool last = false;
    while (!last) {
        std::string_view data(block.data(), std::fread(block.data(), 1, block.size(), source));
        // 40,000 bytes come as 16,384, 16,384 and 7,232. After exactly 16,384 an empty block
        // follows, which Deflate needs to end its stream.
        last = data.size() < block.size();
        entry.checksum = static_cast<uint32_t>(
            crc32(entry.checksum, reinterpret_cast<const Bytef*>(data.data()), static_cast<uInt>(data.size())));
        entry.size += data.size();
        bool good = entry.method == stored ? file_.Write(data) : Deflate(data, last);
        // Checked again with each block, as the source may have grown since Add asked for its
        // size.
        if (!good || entry.size > largest_size || file_.Position() > largest_size)
            return false;
    }
    uint64_t end = file_.Position();
    entry.packed_size = end - start;
    // A read error looks like the end of the file until here. The last Seek returns behind the
    // data, where the next header goes.
    return !std::ferror(source) && file_.Seek(entry.offset) && file_.Write(entry.LocalHeader()) && file_.Seek(end);
}

bool CVX_ZipWriter::Deflate(std::string_view data, bool last)
{
    if (!compressor_) {
        auto made = std::make_unique<z_stream>();
        constexpr int level = 8, raw_data = -MAX_WBITS, memory = 8;
        if (deflateInit2(made.get(), level, Z_DEFLATED, raw_data, memory, Z_DEFAULT_STRATEGY) != Z_OK)
            return false;
        // Kept only once it is set up, since the destructor ends whatever is here. zlib remembers
        // the address of the structure, which moving the pointer doesn't change.
        compressor_ = std::move(made);
    }
    std::array<char, block_size> packed;
    compressor_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    compressor_->avail_in = static_cast<uInt>(data.size());
    // A full output block may mean that more is waiting, so the loop ends only when room is left.
    // A round with nothing to do gives Z_BUF_ERROR, which doesn't count as a failure here.
    do {
        compressor_->next_out = reinterpret_cast<Bytef*>(packed.data());
        compressor_->avail_out = packed.size();
        if (deflate(compressor_.get(), last ? Z_FINISH : Z_NO_FLUSH) == Z_STREAM_ERROR)
            return false;
        if (!file_.Write(packed.data(), packed.size() - compressor_->avail_out))
            return false;
    } while (compressor_->avail_out == 0);
    return true;
}

CVX_ZipWriter::Result CVX_ZipWriter::Close()
{
    if (error_ != Result::Success) {
        file_.Discard();
        // Tells the error once; a further Close gets AlreadyClosed.
        return std::exchange(error_, Result::AlreadyClosed);
    }
    error_ = Result::AlreadyClosed;
    uint64_t start = file_.Position();
    for (const Entry& entry : entries_)
        file_.Write(entry.DirectoryHeader());
    uint64_t end = file_.Position();

    CVX_BitStreamLittleEndian out;
    out.WriteBytes("PK\x05\x06");
    out.WriteUInt32(0); // disks
    out.WriteUInt16(static_cast<uint16_t>(entries_.size()));
    out.WriteUInt16(static_cast<uint16_t>(entries_.size()));
    out.WriteUInt32(static_cast<uint32_t>(end - start));
    out.WriteUInt32(static_cast<uint32_t>(start));
    out.WriteUInt16(0); // comment
    file_.Write(out.Finish());
    if (end > largest_size)
        file_.Discard();
    return file_.Commit() ? Result::Success : Result::WriteFailed;
}

bool ZipFiles(const CVX_FilePathList& files, const CVX_FilePath& archive)
{
    CVX_ZipWriter zip;
    if (zip.Create(archive) != CVX_ZipWriter::Result::Success)
        return false;
    for (const CVX_FilePath& file : files) {
        // Leaving early skips Close, so nothing is committed.
        if (zip.Add(file.GetFileName(), file) != CVX_ZipWriter::Result::Success)
            return false;
    }
    return zip.Close() == CVX_ZipWriter::Result::Success;
}
