/*
 * Turns menus, accelerators, dialogs and pictures into bytes and back. Everything is made of
 * 32-bit numbers in the machine's byte order and of texts or bytes with their length in front.
 * Nothing in the data tells which field comes next, so each Encode function and its Decode
 * counterpart must go through the fields in the same order. The Decode functions read on without
 * checking every step: the reader remembers the first failure, and Finish turns it into an empty
 * result at the end.
 */
#include "platform/windows/resource_data.h"

#include "platform/system/text.h"

#include <cstring>

namespace {

// Bounds the recursion of ReadMenu. Since each item is followed by its own menu, even an empty
// one, items can stand at depths 0 to 15; one at depth 16 would need a menu at 17, which fails.
constexpr int deepest_menu = 16;

class Writer {
public:
    // Takes 64 bits so that signed and unsigned values both fit, and keeps the lower 32. A
    // coordinate of -1 is written as 0xFFFFFFFF, and Integer makes it -1 again.
    void Number(int64_t value)
    {
        const uint32_t number = static_cast<uint32_t>(value);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    }
    void Bytes(std::string_view data)
    {
        Number(static_cast<int64_t>(data.size()));
        bytes += data;
    }
    void Text(std::wstring_view text) { Bytes(ToUtf8(text)); }

    std::string bytes;
};

// After the first number or text that isn't there all others are 0 or empty.
class Reader {
public:
    // Only looks at the bytes, which must outlive the reader and whatever Bytes returns.
    explicit Reader(std::span<const std::byte> bytes) : rest_(bytes) {}

    uint32_t Number()
    {
        uint32_t number = 0;
        // Copied rather than read in place, because numbers aren't aligned: after a text of 3
        // bytes at the start, the next one begins at offset 7.
        if (const auto bytes = Take(sizeof number); !bytes.empty())
            std::memcpy(&number, bytes.data(), sizeof number);
        return number;
    }
    int Integer() { return static_cast<int>(Number()); }
    std::string_view Bytes()
    {
        // A length beyond the end fails in Take and gives an empty view.
        const auto bytes = Take(Number());
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }
    std::wstring Text() { return FromUtf8(Bytes()); }

    // How many things follow, each of at least this many bytes.
    uint32_t Count(size_t smallest)
    {
        const uint32_t count = Number();
        // Checked before the caller makes room for the items, so a wrong count can't ask for huge
        // memory. With 40 bytes left and 20 for each, 2 passes and 3 fails. Dividing avoids the
        // overflow that a multiplication could have.
        if (count > rest_.size() / smallest)
            failed_ = true;
        return failed_ ? 0 : count;
    }
    void Fail() { failed_ = true; }
    bool Failed() const { return failed_; }

private:
    // Gives all the bytes asked for or none. Once it has failed it stays so, even if a later
    // request would fit.
    std::span<const std::byte> Take(size_t size)
    {
        if (failed_ || size > rest_.size()) {
            failed_ = true;
            return {};
        }
        const auto taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }

    std::span<const std::byte> rest_;
    bool failed_ = false;
};

// To be called after the last field has been read, as a failure anywhere before makes the whole
// value worthless.
template<class T>
std::optional<T> Finish(const Reader& reader, T&& value)
{
    if (reader.Failed())
        return std::nullopt;
    return std::forward<T>(value);
}

// Writes each item followed at once by its submenu, depth first. An item without one still gets a
// count of 0, which ends the recursion in ReadMenu.
void WriteMenu(Writer& writer, const std::vector<MenuItemTemplate>& items)
{
    writer.Number(static_cast<int64_t>(items.size()));
    for (const MenuItemTemplate& item : items) {
        writer.Number(static_cast<int64_t>(item.kind));
        writer.Number(item.id);
        writer.Text(item.text);
        writer.Text(item.shortcut);
        WriteMenu(writer, item.items);
    }
}

std::vector<MenuItemTemplate> ReadMenu(Reader& reader, int depth)
{
    // After this, Count returns 0, so the level stays empty and goes no deeper.
    if (depth > deepest_menu)
        reader.Fail();
    // The least that an item takes is 20 bytes: kind, id, two text lengths and the count of its
    // submenu.
    std::vector<MenuItemTemplate> items(reader.Count(5 * sizeof(uint32_t)));
    for (MenuItemTemplate& item : items) {
        const uint32_t kind = reader.Number();
        // Checked because a number outside the enumeration would otherwise get into the item.
        // Separator has to remain its last value.
        if (kind > static_cast<uint32_t>(MenuItemTemplate::Kind::Separator))
            reader.Fail();
        item.kind = static_cast<MenuItemTemplate::Kind>(kind);
        item.id = reader.Number();
        item.text = reader.Text();
        item.shortcut = reader.Text();
        item.items = ReadMenu(reader, depth + 1);
        // The items after this one would only be filled with zeros.
        if (reader.Failed())
            break;
    }
    return items;
}

} // namespace

std::string EncodeMenu(const std::vector<MenuItemTemplate>& items)
{
    Writer writer;
    WriteMenu(writer, items);
    return writer.bytes;
}

std::optional<std::vector<MenuItemTemplate>> DecodeMenu(std::span<const std::byte> data)
{
    Reader reader(data);
    auto items = ReadMenu(reader, 0);
    return Finish(reader, std::move(items));
}

std::string EncodeAccelerators(const std::vector<Accelerator>& accelerators)
{
    Writer writer;
    writer.Number(static_cast<int64_t>(accelerators.size()));
    for (const Accelerator& accelerator : accelerators) {
        // One bit for each key: control 1, shift 2, alt 4. Control and alt together give 5, which
        // DecodeAccelerators takes apart with the same masks.
        writer.Number(accelerator.control | accelerator.shift << 1 | accelerator.alt << 2);
        writer.Number(accelerator.key);
        writer.Number(accelerator.command);
    }
    return writer.bytes;
}

std::optional<std::vector<Accelerator>> DecodeAccelerators(std::span<const std::byte> data)
{
    Reader reader(data);
    std::vector<Accelerator> accelerators(reader.Count(3 * sizeof(uint32_t)));
    for (Accelerator& accelerator : accelerators) {
        const uint32_t modifiers = reader.Number();
        accelerator.control = modifiers & 1;
        accelerator.shift = modifiers & 2;
        accelerator.alt = modifiers & 4;
        accelerator.key = reader.Number();
        accelerator.command = reader.Number();
    }
    return Finish(reader, std::move(accelerators));
}

std::string EncodeDialog(const DialogTemplate& dialog)
{
    Writer writer;
    writer.Text(dialog.title);
    // The braces refuse at compile time any type that might not fit into 64 bits.
    for (const int64_t number :
         {int64_t{dialog.style}, int64_t{dialog.extended_style}, int64_t{dialog.x}, int64_t{dialog.y},
          int64_t{dialog.width}, int64_t{dialog.height}, int64_t{dialog.in_pixels}})
        writer.Number(number);
    writer.Number(static_cast<int64_t>(dialog.items.size()));
    for (const DialogItem& item : dialog.items) {
        writer.Number(item.id);
        writer.Text(item.window_class);
        writer.Text(item.text);
        for (const int64_t number : {int64_t{item.style}, int64_t{item.extended_style}, int64_t{item.x},
                                     int64_t{item.y}, int64_t{item.width}, int64_t{item.height}})
            writer.Number(number);
    }
    return writer.bytes;
}

std::optional<DialogTemplate> DecodeDialog(std::span<const std::byte> data)
{
    Reader reader(data);
    DialogTemplate dialog;
    dialog.title = reader.Text();
    dialog.style = reader.Number();
    dialog.extended_style = reader.Number();
    dialog.x = reader.Integer();
    dialog.y = reader.Integer();
    dialog.width = reader.Integer();
    dialog.height = reader.Integer();
    dialog.in_pixels = reader.Number() != 0;
    // Nine numbers at least for each item, 36 bytes: the id, two text lengths, and six for styles
    // and place. A field added to the items changes this too.
    dialog.items.resize(reader.Count(9 * sizeof(uint32_t)));
    for (DialogItem& item : dialog.items) {
        item.id = reader.Integer();
        item.window_class = reader.Text();
        item.text = reader.Text();
        item.style = reader.Number();
        item.extended_style = reader.Number();
        item.x = reader.Integer();
        item.y = reader.Integer();
        item.width = reader.Integer();
        item.height = reader.Integer();
    }
    return Finish(reader, std::move(dialog));
}

std::string EncodePicture(const PictureData& picture)
{
    Writer writer;
    writer.Number(picture.hot_spot.x);
    writer.Number(picture.hot_spot.y);
    // No count is written, since the number of pictures is fixed by the array in PictureData;
    // another size there would change the format.
    for (const std::string& png : picture.png)
        writer.Bytes(png);
    return writer.bytes;
}

std::optional<PictureData> DecodePicture(std::span<const std::byte> data)
{
    Reader reader(data);
    PictureData picture;
    picture.hot_spot.x = reader.Integer();
    picture.hot_spot.y = reader.Integer();
    for (std::string& png : picture.png)
        png = reader.Bytes();
    return Finish(reader, std::move(picture));
}
