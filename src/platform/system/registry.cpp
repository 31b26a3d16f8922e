/*
 * Keeps the settings in memory and merges them into one text file. Opening a key reads the file
 * afresh and lays this copy's unsaved changes over it; queries and changes then work in memory,
 * and closing a key writes the pending changes of all keys under a file lock. Handles hold only a
 * path, so they all share the one Registry. Its mutex is taken by the functions outside the class;
 * the class itself doesn't lock it, and locking it again there would deadlock.
 */
#include "platform/system/registry.h"

#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/text.h"

#include <cerrno>
#include <charconv>
#include <fcntl.h>
#include <map>
#include <memory>
#include <mutex>
#include <sys/file.h>
#include <unistd.h>

// The file is UTF-8, one value a line:
//
//     [SOFTWARE\Tessivane\Orvelle]
//     "grid" = 1
//     "grip_mode" = "basic"
//     "recent" = ("first line" "second line")
//     "zoom" = 0x000000000000f03f

struct RegistryKey {
    std::wstring path;
};

namespace {

using Values = std::map<std::wstring, RegistryValue, std::less<>>;
using Keys = std::map<std::wstring, Values, std::less<>>;

// Texts in the file

std::string Quote(std::wstring_view text)
{
    std::string quoted = "\"";
    for (char c : ToUtf8(text)) {
        if (c == '"' || c == '\\') {
            quoted += '\\';
            quoted += c;
        } else if (static_cast<unsigned char>(c) < ' ') {
            // A line break inside a text must not end its line in the file, so it is written as
            // \x0a.
            constexpr char digits[] = "0123456789abcdef";
            quoted += "\\x";
            quoted += digits[c >> 4];
            quoted += digits[c & 15];
        } else {
            quoted += c;
        }
    }
    return quoted + '"';
}

void SkipBlanks(std::string_view& line)
{
    // For a line of blanks only, the search gives npos, and the smaller number removes the whole
    // line.
    line.remove_prefix(std::min(line.find_first_not_of(" \t\r"), line.size()));
}

// Takes a quoted text off the front of the line.
std::optional<std::wstring> TakeQuoted(std::string_view& line)
{
    SkipBlanks(line);
    // On failure only blanks have been taken off, so ReadValue can still see what ended its list.
    if (!line.starts_with('"'))
        return std::nullopt;
    std::string bytes;
    for (size_t i = 1; i < line.size(); i++) {
        if (line[i] == '"') {
            line.remove_prefix(i + 1);
            return FromUtf8(bytes);
        }
        if (line[i] != '\\') {
            bytes += line[i];
        } else if (line.substr(i + 1, 1) == "x" && i + 3 < line.size()) {
            unsigned char code = 0;
            std::from_chars(line.data() + i + 2, line.data() + i + 4, code, 16);
            bytes += static_cast<char>(code);
            // i stands on the backslash: 3 more lead to the last digit, and the loop steps past
            // it.
            i += 3;
        } else if (++i < line.size()) {
            bytes += line[i];
        }
    }
    return std::nullopt;
}

std::string WriteValue(const RegistryValue& value)
{
    if (auto* number = std::get_if<uint32_t>(&value))
        return std::to_string(*number);
    if (auto* text = std::get_if<std::wstring>(&value))
        return Quote(*text);
    std::string written;
    if (auto* lines = std::get_if<std::vector<std::wstring>>(&value)) {
        for (const std::wstring& line : *lines)
            written += (written.empty() ? "(" : " ") + Quote(line);
        // An empty list has written nothing so far and becomes "()".
        return (written.empty() ? "(" : written) + ")";
    }
    written = "0x";
    for (unsigned char byte : std::get<std::string>(value)) {
        constexpr char digits[] = "0123456789abcdef";
        written += digits[byte >> 4];
        written += digits[byte & 15];
    }
    return written;
}

// The first characters tell the kinds apart: 0x for bytes, digits for a number, a round bracket
// for a list, a quote for a text. What doesn't fit its kind gives nothing, such as 0x with an odd
// number of digits, or 4294967296, which is too large for uint32_t.
std::optional<RegistryValue> ReadValue(std::string_view line)
{
    SkipBlanks(line);
    line = line.substr(0, line.find_last_not_of(" \t\r") + 1);
    if (line.starts_with("0x")) {
        std::string bytes;
        for (line.remove_prefix(2); line.size() >= 2; line.remove_prefix(2)) {
            unsigned char byte = 0;
            // from_chars can stop early without an error: of "1g" it reads only the 1, so its end
            // is compared.
            if (std::from_chars(line.data(), line.data() + 2, byte, 16).ptr != line.data() + 2)
                return std::nullopt;
            bytes += static_cast<char>(byte);
        }
        return line.empty() ? std::optional<RegistryValue>(bytes) : std::nullopt;
    }
    uint32_t number = 0;
    if (auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), number);
        error == std::errc() && end == line.data() + line.size())
        return number;

    if (!line.starts_with('('))
        return TakeQuoted(line);
    line.remove_prefix(1);
    std::vector<std::wstring> lines;
    while (auto text = TakeQuoted(line))
        lines.push_back(std::move(*text));
    return line == ")" ? std::optional<RegistryValue>(lines) : std::nullopt;
}

// Lines that can't be read are passed over: somebody may have edited the file.
Keys ReadKeys(std::string_view file)
{
    Keys keys;
    Values* values = nullptr;
    while (!file.empty()) {
        std::string_view line = file.substr(0, file.find('\n'));
        // Has to come before blanks are taken off the line, as it needs the line's full length.
        // The last line may have no line break, hence the smaller number.
        file.remove_prefix(std::min(line.size() + 1, file.size()));
        SkipBlanks(line);
        size_t end = line.rfind(']');
        if (line.starts_with('[') && end != line.npos) {
            // The pointer stays valid while keys grows, since std::map doesn't move its elements.
            // A path that comes twice goes on filling the same key.
            values = &keys[FromUtf8(line.substr(1, end - 1))];
            continue;
        }
        std::optional<std::wstring> name = values ? TakeQuoted(line) : std::nullopt;
        SkipBlanks(line);
        if (!name || !line.starts_with('='))
            continue;
        if (auto value = ReadValue(line.substr(1)))
            (*values)[*name] = std::move(*value);
    }
    return keys;
}

std::string WriteKeys(const Keys& keys)
{
    std::string file;
    for (const auto& [path, values] : keys) {
        file += "[" + ToUtf8(path) + "]\n";
        for (const auto& [name, value] : values)
            file += Quote(name) + " = " + WriteValue(value) + "\n";
        file += "\n";
    }
    return file;
}

// All keys, as this running copy sees them.
class Registry {
public:
    bool Refresh();
    bool Contains(std::wstring_view path) const { return keys_.contains(path); }
    void Create(std::wstring_view path);
    std::optional<RegistryValue> Get(const std::wstring& path, std::wstring_view name);
    void Set(const std::wstring& path, std::wstring_view name, std::optional<RegistryValue> value);
    int32_t Save();

    std::mutex mutex;

private:
    using Change = std::optional<RegistryValue>; // nothing: the value does not exist
    using Names = std::map<std::wstring, Change, std::less<>>;

    int32_t SaveLocked(const std::wstring& path);
    static void Apply(const std::map<std::wstring, Names>& changes, Keys& keys);

    // The file as last read or saved, with changes_ laid over it.
    Keys keys_;
    // An entry without names stands for a key that was only created.
    std::map<std::wstring, Names> changes_; // not saved yet
    // What this copy has last read or written. Programs write all their settings at their end: those that are still
    // the same must not undo what another copy has changed meanwhile.
    std::map<std::wstring, Names> known_;
};

Registry& TheRegistry()
{
    static Registry registry;
    return registry;
}

std::wstring RegistryFile()
{
    std::wstring folder = GetConfigFolderPath() + L"/tessivane";
    // An empty path tells the callers that the folder can't be made; reading and saving then fail.
    return CreatePrivateFolder(folder) ? folder + L"/settings.txt" : std::wstring();
}

// False when there is a file that can't be read: what it holds must not be written over.
bool ReadRegistryFile(const std::wstring& path, Keys& keys)
{
    if (path.empty())
        return false;
    auto file = ReadWholeFile(path);
    // A missing file is no error and gives no keys, as at the first start.
    if (!file && access(NativePath(path).c_str(), F_OK) == 0)
        return false;
    keys = ReadKeys(file.value_or(""));
    return true;
}

void Registry::Apply(const std::map<std::wstring, Names>& changes, Keys& keys)
{
    for (const auto& [path, names] : changes) {
        // Makes the key even when no names follow, which is how a created but empty key reaches
        // the file.
        Values& values = keys[path];
        for (const auto& [name, value] : names) {
            if (value)
                values[name] = *value;
            else
                values.erase(name);
        }
    }
}

bool Registry::Refresh()
{
    if (!ReadRegistryFile(RegistryFile(), keys_))
        return false;
    // Without this, opening another key would hide values that were set but not saved yet.
    Apply(changes_, keys_);
    return true;
}

void Registry::Create(std::wstring_view path)
{
    changes_[std::wstring(path)];
    keys_[std::wstring(path)];
}

std::optional<RegistryValue> Registry::Get(const std::wstring& path, std::wstring_view name)
{
    Values& values = keys_[path];
    auto found = values.find(name);
    std::optional<RegistryValue> value;
    if (found != values.end())
        value = found->second;
    // A missing value is noted too, as nothing.
    known_[path][std::wstring(name)] = value;
    return value;
}

void Registry::Set(const std::wstring& path, std::wstring_view name, std::optional<RegistryValue> value)
{
    Names& known = known_[path];
    auto last = known.find(name);
    // If this copy has read 1, another has saved 2, and this one sets 1 again, no change is
    // recorded and the 2 stays. A value that is gone from keys_ is recorded even when it is the
    // same.
    if (last != known.end() && last->second == value && keys_[path].contains(name))
        return;
    std::wstring key(name);
    if (value)
        keys_[path][key] = *value;
    else
        keys_[path].erase(key);
    known[key] = value;
    // Comes last because it moves the value away; the lines above take copies.
    changes_[path][key] = std::move(value);
}

int32_t Registry::Save()
{
    if (changes_.empty())
        return 0;
    std::wstring path = RegistryFile();
    if (path.empty())
        return errno ? errno : EIO;
    // The file itself is replaced when it is saved, so the lock has one of its own.
    int lock = open(NativePath(path + L".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0)
        return errno;
    // Waits for a copy that is saving. Reading, merging and replacing happen under one lock, or
    // changes saved in between would be lost.
    flock(lock, LOCK_EX);
    int32_t result = SaveLocked(path);
    close(lock);
    return result;
}

int32_t Registry::SaveLocked(const std::wstring& path)
{
    Keys keys;
    // The file is read again, as others may have saved since the last Refresh; only what is in
    // changes_ goes over their values.
    if (!ReadRegistryFile(path, keys))
        return EIO;
    const Keys old_keys = keys;
    Apply(changes_, keys);
    if (keys != old_keys) {
        // Cleared so that an older error isn't reported when Write or Commit fails without setting
        // errno.
        errno = 0;
        FileReplacement file(path);
        file.KeepPrivate();
        if (!file.Write(WriteKeys(keys)) || !file.Commit())
            return errno ? errno : EIO;
    }
    // Reached only when nothing failed: otherwise changes_ stays as it is for the next Save.
    keys_ = std::move(keys);
    changes_.clear();
    return 0;
}

HKEY OpenKey(std::wstring_view path, bool create)
{
    Registry& registry = TheRegistry();
    std::lock_guard lock(registry.mutex);
    // The path stands unquoted between brackets in the file, so one with a line break or a closing
    // bracket is refused. Refresh comes before Contains so that keys made by other copies are
    // found.
    if (path.find_first_of(L"\n]") != path.npos || !registry.Refresh())
        return nullptr;
    if (!registry.Contains(path)) {
        if (!create)
            return nullptr;
        registry.Create(path);
    }
    // The caller owns the handle until RegCloseKey deletes it.
    return std::make_unique<RegistryKey>(std::wstring(path)).release();
}

} // namespace

HKEY RegCreateKeyExW(std::wstring_view path)
{
    return OpenKey(path, true);
}

HKEY RegOpenKeyExW(std::wstring_view path)
{
    return OpenKey(path, false);
}

std::optional<RegistryValue> RegQueryValueExW(HKEY key, std::wstring_view name)
{
    if (!key)
        return std::nullopt;
    std::lock_guard lock(TheRegistry().mutex);
    // Answers from memory, without looking at the file again.
    return TheRegistry().Get(key->path, name);
}

int32_t RegSetValueExW(HKEY key, std::wstring_view name, RegistryValue value)
{
    if (!key)
        return EBADF;
    std::lock_guard lock(TheRegistry().mutex);
    TheRegistry().Set(key->path, name, std::move(value));
    return 0;
}

int32_t RegDeleteValueW(HKEY key, std::wstring_view name)
{
    if (!key)
        return EBADF;
    std::lock_guard lock(TheRegistry().mutex);
    // Get also records the present value as known, so Set sees a difference and doesn't pass over
    // the deletion.
    if (!TheRegistry().Get(key->path, name))
        return ENOENT;
    TheRegistry().Set(key->path, name, std::nullopt);
    return 0;
}

int32_t RegCloseKey(HKEY key)
{
    // The handle is gone even when saving fails, so the caller must not close it again.
    std::unique_ptr<RegistryKey> closed(key);
    if (!closed)
        return EBADF;
    std::lock_guard lock(TheRegistry().mutex);
    return TheRegistry().Save();
}
