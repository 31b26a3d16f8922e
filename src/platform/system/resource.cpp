/*
 * Finds texts and other data in modules, which consist of a mark, a count, an index sorted by key,
 * and then keys and contents. EncodeModule builds such bytes, IsModule checks the places in a file
 * before it is used, and FindInModule searches without further checks. Lookups that name no module
 * try the loaded language first and then what is linked into the program. The spans they return
 * point into the module, so those of a language end when it is replaced or freed.
 */
#include "platform/system/resource.h"

#include "platform/system/files.h"
#include "platform/system/text.h"

#include <bit>
#include <cstring>
#include <memory>

// The program's own module, which the linker puts here; a program without windows has none.
extern "C" {
extern const std::byte _binary_program_resources_start[] __attribute__((weak));
extern const std::byte _binary_program_resources_end[] __attribute__((weak));
}

struct Module {
    std::string file;
    // Points into file for a loaded module. File is therefore declared first, and copying is
    // forbidden: a copy's span would look into the bytes of the other.
    std::span<const std::byte> data;

    explicit Module(std::span<const std::byte> bytes) : data(bytes) {}
    explicit Module(std::string bytes) : file(std::move(bytes)), data(std::as_bytes(std::span(file))) {}
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;
};

static_assert(std::endian::native == std::endian::little, "numbers in modules are written as they lie in memory");

namespace {

constexpr char module_mark[] = {'R', 'S', 'M', '1'};

struct IndexEntry {
    uint32_t key = 0, key_size = 0, data = 0, data_size = 0; // places count from the start of the module
};

IndexEntry EntryAt(std::span<const std::byte> module, size_t index)
{
    IndexEntry entry;
    // Copied because the bytes of a file need not be aligned for uint32_t.
    std::memcpy(&entry, module.data() + 8 + index * sizeof entry, sizeof entry);
    return entry;
}

uint32_t EntryCount(std::span<const std::byte> module)
{
    uint32_t count;
    std::memcpy(&count, module.data() + 4, sizeof count);
    return count;
}

std::unique_ptr<Module> language;

} // namespace

std::string ResourceKey(std::wstring_view type, std::wstring_view name)
{
    std::wstring key(type);
    // Only the type ignores case: "string" and "a" give "STRING/a".
    for (wchar_t& letter : key)
        letter = ToUpper(letter);
    return ToUtf8(key + L'/' + std::wstring(name));
}

std::string EncodeModule(const std::map<std::string, std::string>& resources)
{
    const uint32_t count = static_cast<uint32_t>(resources.size());
    std::string index(module_mark, sizeof module_mark), data;
    index.append(reinterpret_cast<const char*>(&count), sizeof count);
    // With one resource this is 8 + 16 = 24: a key of 8 bytes lies at 24 and its content at 32.
    // The map hands out its keys sorted, as the search in FindInModule needs them.
    const size_t start = index.size() + count * sizeof(IndexEntry);
    for (const auto& [key, content] : resources) {
        const auto place = static_cast<uint32_t>(start + data.size()), key_size = static_cast<uint32_t>(key.size());
        const IndexEntry entry{place, key_size, place + key_size, static_cast<uint32_t>(content.size())};
        index.append(reinterpret_cast<const char*>(&entry), sizeof entry);
        data += key + content;
    }
    return index + data;
}

bool IsModule(std::span<const std::byte> module)
{
    if (module.size() < 8 || std::memcmp(module.data(), module_mark, sizeof module_mark) != 0)
        return false;
    const uint32_t count = EntryCount(module);
    if (count > (module.size() - 8) / sizeof(IndexEntry))
        return false;
    // The count fits by now, so EntryAt stays inside the bytes for each index.
    for (uint32_t i = 0; i < count; i++) {
        const IndexEntry entry = EntryAt(module, i);
        // Added in 64 bits: in 32, 0xfffffff0 + 0x20 would wrap to 0x10 and seem to fit.
        if (uint64_t{entry.key} + entry.key_size > module.size() ||
            uint64_t{entry.data} + entry.data_size > module.size())
            return false;
    }
    return true;
}

std::span<const std::byte> FindInModule(std::span<const std::byte> module, std::string_view key)
{
    uint32_t from = 0, to = EntryCount(module);
    while (from < to) {
        const uint32_t middle = from + (to - from) / 2;
        const IndexEntry entry = EntryAt(module, middle);
        const std::string_view found(reinterpret_cast<const char*>(module.data()) + entry.key, entry.key_size);
        if (found == key)
            return module.subspan(entry.data, entry.data_size);
        if (found < key)
            from = middle + 1;
        else
            to = middle;
    }
    // Its data() is null, unlike that of a resource that is there but empty; callers tell the two
    // apart by this.
    return {};
}

HINSTANCE GetProgramModule()
{
    // Weak symbols that nothing defines have a null address; the module is then empty and nothing
    // is found in it.
    static Module program(_binary_program_resources_start
                              ? std::span(_binary_program_resources_start, _binary_program_resources_end)
                              : std::span<const std::byte>());
    return &program;
}

HINSTANCE GetLanguageModule()
{
    return language.get();
}

bool LoadResourceModule(std::wstring_view path)
{
    auto bytes = ReadWholeFile(path);
    if (!bytes || !IsModule(std::as_bytes(std::span(*bytes))))
        return false;
    // Only now is the former language given up: a file that can't be read or is no module leaves
    // it in place.
    language = std::make_unique<Module>(std::move(*bytes));
    return true;
}

void FreeResourceModule()
{
    language.reset();
}

std::span<const std::byte> FindResourceData(HINSTANCE module, std::wstring_view type, const ResourceName& name)
{
    if (!module || module->data.empty())
        return {};
    return FindInModule(module->data, ResourceKey(type, name.Text()));
}

std::span<const std::byte> FindResourceData(std::wstring_view type, const ResourceName& name)
{
    const auto translated = FindResourceData(GetLanguageModule(), type, name);
    // An empty translation counts as found and isn't replaced by the program's own data.
    return translated.data() ? translated : FindResourceData(GetProgramModule(), type, name);
}

std::optional<std::wstring> LoadStringW(HINSTANCE module, unsigned id)
{
    const auto text = FindResourceData(module, L"STRING", id);
    if (!text.data())
        return std::nullopt;
    return FromUtf8({reinterpret_cast<const char*>(text.data()), text.size()});
}

std::optional<std::wstring> LoadText(TextId id)
{
    // The choice is made for each text alone, so a translation may have gaps.
    auto text = LoadStringW(GetLanguageModule(), id);
    return text ? text : LoadStringW(GetProgramModule(), id);
}

std::wstring ProgramText(TextId id)
{
    // An id that neither module has gives an empty text, so callers can't tell it from an empty
    // entry.
    return LoadText(id).value_or(std::wstring{});
}
