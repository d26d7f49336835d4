#include "Platform/Base/module.h"

#include "Platform/Base/file.h"
#include "Platform/Base/path.h"
#include "Platform/Log/log.h"

#include <algorithm>
#include <map>
#include <span>

namespace Resource {

namespace {

// Thrown where the file does not hold what it announces; never leaves this file.
struct Damaged
{
    const char* what;
};

void Require(bool sound, const char* what)
{
    if (!sound) throw Damaged{what};
}

using Bytes = std::span<const uint8_t>;

// Walks over little-endian values and refuses to leave its bytes. Alignment counts from where they begin.
class Reader
{
public:
    explicit Reader(Bytes bytes, size_t position = 0) : m_bytes(bytes) { Seek(position); }

    void Seek(size_t position)
    {
        Require(position <= m_bytes.size(), "an offset leads out of the data");
        m_position = position;
    }
    size_t Position() const { return m_position; }
    size_t Left() const { return m_bytes.size() - m_position; }
    void Align4() { Seek((m_position + 3) & ~size_t{3}); }

    Bytes Take(size_t count)
    {
        Require(count <= Left(), "data ends early");
        const Bytes taken = m_bytes.subspan(m_position, count);
        m_position += count;
        return taken;
    }
    void Skip(size_t count) { Take(count); }
    uint32_t U8() { return Take(1)[0]; }
    uint32_t U16()
    {
        const Bytes b = Take(2);
        return b[0] | uint32_t{b[1]} << 8;
    }
    uint32_t U32()
    {
        const uint32_t low = U16();
        return low | U16() << 16;
    }
    int I16() { return static_cast<int16_t>(U16()); }

    // UTF-16, as all texts of a module.
    CString Text(size_t units)
    {
        const Bytes b = Take(units * 2);
        std::string text;
        text.reserve(units);
        for (size_t i = 0; i < b.size(); i += 2) {
            const char32_t unit = b[i] | uint32_t{b[i + 1]} << 8;
            const char c = unit < 0x80 ? static_cast<char>(unit) : Cp1252::FromUnicode(unit);
            text += c != 0 || unit == 0 ? c : '?';
        }
        return text;
    }
    CString ZeroEndedText()
    {
        const size_t start = m_position;
        size_t units = 0;
        while (U16() != 0)
            ++units;
        const size_t end = m_position;
        m_position = start;
        CString text = Text(units);
        m_position = end;
        return text;
    }
    // A text, or 0xffff and a number.
    Id TextOrNumber(CString& text)
    {
        const size_t start = m_position;
        if (U16() == 0xffff) return Id(U16());
        m_position = start;
        text = ZeroEndedText();
        return Id(0u);
    }

private:
    Bytes m_bytes;
    size_t m_position = 0;
};

std::string Capitals(std::string_view text)
{
    std::string capitals(text);
    std::ranges::transform(capitals, capitals.begin(), Ascii::ToUpper);
    return capitals;
}

// ---- The module file: headers, sections, and the tree of resources (kind, name, language) ----

enum Type : uint32_t
{
    TYPE_CURSOR = 1,
    TYPE_BITMAP = 2,
    TYPE_ICON = 3,
    TYPE_MENU = 4,
    TYPE_DIALOG = 5,
    TYPE_STRING = 6,
    TYPE_ACCELERATOR = 9,
    TYPE_CURSOR_GROUP = 12,
    TYPE_ICON_GROUP = 14,
    TYPE_TOOLBAR = 241
};

struct Entry
{
    Id type;
    Id name;
    Bytes data;
};

class FileReader
{
public:
    explicit FileReader(Bytes file) : m_file(file) {}

    std::vector<Entry> ReadEntries()
    {
        Reader header(m_file);
        Require(header.U16() == 0x5a4d, "this is no module");
        header.Seek(0x3c);
        const size_t start = header.U32();
        header.Seek(start);
        Require(header.U32() == 0x4550, "this is no module");
        header.Skip(2);
        const uint32_t sectionCount = header.U16();
        header.Skip(12);
        const size_t optionalSize = header.U16();
        header.Skip(2);
        const size_t optional = header.Position();

        const uint32_t magic = header.U16();
        Require(magic == 0x10b || magic == 0x20b, "unknown kind of module");
        header.Seek(optional + (magic == 0x10b ? 92 : 108));
        Require(header.U32() > 2, "the module has no resources");
        header.Skip(16);
        const uint32_t resources = header.U32();

        header.Seek(optional + optionalSize);
        for (uint32_t i = 0; i < sectionCount; ++i) {
            header.Skip(12);
            const uint32_t address = header.U32(), size = header.U32(), offset = header.U32();
            header.Skip(16);
            m_sections.push_back({address, size, offset});
        }
        // The tree's own offsets count from its beginning and stay within its section.
        const Section& section = SectionOf(resources);
        const size_t skipped = resources - section.address;
        m_tree = Slice(section.offset + skipped, section.size - skipped);
        ReadDirectory(0, 0, {0u, 0u, {}});
        return std::move(m_entries);
    }

private:
    struct Section
    {
        size_t address, size, offset;
    };

    const Section& SectionOf(size_t address) const
    {
        for (const Section& section : m_sections)
            if (address >= section.address && address - section.address < section.size) return section;
        throw Damaged{"an address lies in no section"};
    }

    Bytes Slice(size_t offset, size_t size) const
    {
        Require(offset <= m_file.size() && size <= m_file.size() - offset, "a section is longer than the file");
        return m_file.subspan(offset, size);
    }

    Id ReadName(uint32_t name) const
    {
        if ((name & 0x80000000) == 0) return name;
        Reader reader(m_tree, name & 0x7fffffff);
        const size_t length = reader.U16();
        return std::string_view(reader.Text(length));
    }

    void ReadDirectory(size_t offset, int depth, Entry entry)
    {
        Reader reader(m_tree, offset);
        reader.Skip(12);
        const uint32_t count = reader.U16() + reader.U16();
        for (uint32_t i = 0; i < count; ++i) {
            // Directories do not overlap in a sound file; one that leads in circles or fans out has more entries.
            Require(++m_visited <= m_tree.size() / 8, "directories overlap");
            const uint32_t name = reader.U32(), target = reader.U32();
            const bool isDirectory = (target & 0x80000000) != 0;
            Require(isDirectory == (depth < 2), "the directory is not three levels deep");
            if (depth == 0)
                entry.type = ReadName(name);
            else if (depth == 1)
                entry.name = ReadName(name);
            if (isDirectory) {
                ReadDirectory(target & 0x7fffffff, depth + 1, entry);
            } else if (i == 0) { // further ones are the same in other languages, which have modules of their own
                Reader leaf(m_tree, target);
                const size_t address = leaf.U32(), size = leaf.U32();
                const Section& section = SectionOf(address);
                Require(size <= section.size - (address - section.address), "a resource is longer than its section");
                entry.data = Slice(section.offset + (address - section.address), size);
                m_total += size;
                Require(m_total <= m_file.size(), "resources overlap");
                m_entries.push_back(entry);
            }
        }
    }

    Bytes m_file;
    std::vector<Section> m_sections;
    Bytes m_tree;
    std::vector<Entry> m_entries;
    size_t m_visited = 0;
    size_t m_total = 0;
};

// ---- Each kind of resource ----

void ReadStrings(Reader reader, uint32_t block, std::map<uint32_t, CString>& strings)
{
    Require(block > 0, "a block of texts has no number");
    for (uint32_t i = 0; i < 16; ++i)
        if (const size_t length = reader.U16(); length > 0) strings[(block - 1) * 16 + i] = reader.Text(length);
}

constexpr int DEEPEST_MENU = 16;

std::vector<MenuItem> ReadMenuItems(Reader& reader, int depth)
{
    Require(depth < DEEPEST_MENU, "menus lie too deep");
    std::vector<MenuItem> items;
    for (bool last = false; !last;) {
        const uint32_t flags = reader.U16();
        last = (flags & 0x80) != 0;
        MenuItem item;
        item.popup = (flags & 0x10) != 0;
        item.grayed = (flags & 3) != 0;
        item.checked = (flags & 8) != 0;
        if (!item.popup) item.id = reader.U16();
        item.text = reader.ZeroEndedText();
        item.separator = !item.popup && item.id == 0 && item.text.IsEmpty();
        if (item.popup) item.items = ReadMenuItems(reader, depth + 1);
        items.push_back(std::move(item));
    }
    return items;
}

std::vector<MenuItem> ReadExtendedMenuItems(Reader& reader, int depth)
{
    Require(depth < DEEPEST_MENU, "menus lie too deep");
    std::vector<MenuItem> items;
    for (bool last = false; !last;) {
        reader.Align4();
        const uint32_t type = reader.U32(), state = reader.U32();
        MenuItem item;
        item.id = reader.U32();
        item.separator = (type & 0x800) != 0;
        item.grayed = (state & 3) != 0;
        item.checked = (state & 8) != 0;
        const uint32_t position = reader.U16();
        last = (position & 0x80) != 0;
        item.popup = (position & 1) != 0;
        item.text = reader.ZeroEndedText();
        if (item.popup) {
            reader.Align4();
            reader.Skip(4);
            item.items = ReadExtendedMenuItems(reader, depth + 1);
        }
        items.push_back(std::move(item));
    }
    return items;
}

std::vector<MenuItem> ReadMenu(Reader reader)
{
    const uint32_t version = reader.U16();
    const size_t rest = reader.U16();
    Require(version <= 1, "unknown kind of menu");
    reader.Skip(rest);
    return version == 0 ? ReadMenuItems(reader, 0) : ReadExtendedMenuItems(reader, 0);
}

std::string ClassName(const Id& number, const CString& name)
{
    static constexpr const char* classes[] = {"BUTTON", "EDIT", "STATIC", "LISTBOX", "SCROLLBAR", "COMBOBOX"};
    if (number.number == 0) return Capitals(name);
    Require(number.number >= 0x80 && number.number - 0x80 < std::size(classes), "unknown kind of control");
    return classes[number.number - 0x80];
}

Control ReadControl(Reader& reader, bool extended)
{
    Control control;
    reader.Align4();
    if (extended) control.helpId = reader.U32();
    const uint32_t first = reader.U32(), second = reader.U32();
    control.style = extended ? second : first;
    control.extendedStyle = extended ? first : second;
    control.x = reader.I16();
    control.y = reader.I16();
    control.width = reader.I16();
    control.height = reader.I16();
    control.id = extended ? reader.U32() : reader.U16();
    if (control.id == 0xffff) control.id = 0xffffffff;
    CString name;
    const Id kind = reader.TextOrNumber(name);
    control.windowClass = ClassName(kind, name);
    control.picture = reader.TextOrNumber(control.text).number;
    reader.Skip(reader.U16());
    return control;
}

Dialog ReadDialog(Reader reader)
{
    constexpr uint32_t DS_SETFONT = 0x40;
    Dialog dialog;
    const uint32_t first = reader.U32();
    const bool extended = first == 0xffff0001;
    if (extended) {
        dialog.helpId = reader.U32();
        dialog.extendedStyle = reader.U32();
        dialog.style = reader.U32();
    } else {
        dialog.style = first;
        dialog.extendedStyle = reader.U32();
    }
    const uint32_t count = reader.U16();
    dialog.x = reader.I16();
    dialog.y = reader.I16();
    dialog.width = reader.I16();
    dialog.height = reader.I16();
    CString ignored;
    reader.TextOrNumber(ignored); // menu
    reader.TextOrNumber(ignored); // window class
    dialog.caption = reader.ZeroEndedText();
    if ((dialog.style & DS_SETFONT) != 0) {
        dialog.pointSize = reader.I16();
        if (extended) reader.Skip(4); // weight, italic, character set
        dialog.font = reader.ZeroEndedText();
    }
    for (uint32_t i = 0; i < count; ++i)
        dialog.controls.push_back(ReadControl(reader, extended));
    return dialog;
}

std::vector<Accelerator> ReadAccelerators(Reader reader)
{
    std::vector<Accelerator> table;
    for (bool last = false; !last;) {
        const uint32_t flags = reader.U16();
        last = (flags & 0x80) != 0;
        Accelerator line;
        line.key = reader.U16();
        line.command = reader.U16();
        reader.Skip(2);
        line.virtualKey = (flags & 1) != 0;
        line.shift = (flags & 4) != 0;
        line.control = (flags & 8) != 0;
        line.alt = (flags & 0x10) != 0;
        table.push_back(line);
    }
    return table;
}

Toolbar ReadToolbar(Reader reader)
{
    Require(reader.U16() == 1, "unknown kind of toolbar");
    Toolbar toolbar;
    toolbar.width = reader.I16();
    toolbar.height = reader.I16();
    toolbar.commands.resize(reader.U16());
    for (uint32_t& command : toolbar.commands)
        command = reader.U16();
    return toolbar;
}

// A bitmap without its file header; icons and cursors have the mask of what shows the background behind the pixels, and
// a height that counts both.
Picture ReadPicture(Reader reader, bool masked)
{
    constexpr int LARGEST = 8192;
    const size_t start = reader.Position();
    const size_t headerSize = reader.U32();
    Require(headerSize >= 40, "unknown kind of picture");
    Picture picture;
    picture.width = static_cast<int>(reader.U32());
    int height = static_cast<int>(reader.U32());
    const bool topDown = height < 0 && height > -LARGEST;
    if (topDown) height = -height;
    reader.Skip(2);
    const uint32_t depth = reader.U16(), compression = reader.U32();
    reader.Skip(12);
    size_t colourCount = reader.U32();
    picture.height = masked ? height / 2 : height;
    Require(picture.width > 0 && picture.width <= LARGEST && picture.height > 0 && picture.height <= LARGEST,
            "a picture has no size");
    Require(depth == 1 || depth == 4 || depth == 8 || depth == 24 || depth == 32, "unknown colours");
    Require(compression == 0 || (compression == 3 && depth == 32), "the picture is compressed");
    reader.Seek(start + headerSize);
    if (compression == 3 && headerSize == 40) reader.Skip(12);

    std::vector<uint32_t> colours;
    if (depth <= 8) {
        if (colourCount == 0) colourCount = size_t{1} << depth;
        Require(colourCount <= 256, "too many colours");
        for (size_t i = 0; i < colourCount; ++i)
            colours.push_back(reader.U32() | 0xff000000);
        colours.resize(256, 0xff000000);
    }
    const size_t width = static_cast<size_t>(picture.width), rows = static_cast<size_t>(picture.height);
    const size_t rowSize = (width * depth + 31) / 32 * 4, maskRowSize = (width + 31) / 32 * 4;
    const Bytes pixels = reader.Take(rowSize * rows);
    const Bytes mask = masked ? reader.Take(maskRowSize * rows) : Bytes();

    picture.pixels.resize(width * rows);
    uint32_t alpha = 0;
    for (size_t y = 0; y < rows; ++y) {
        const size_t row = topDown ? y : rows - 1 - y;
        const uint8_t* from = pixels.data() + row * rowSize;
        uint32_t* to = picture.pixels.data() + y * width;
        for (size_t x = 0; x < width; ++x) {
            switch (depth) {
            case 1:
                to[x] = colours[from[x / 8] >> (7 - x % 8) & 1];
                break;
            case 4:
                to[x] = colours[x % 2 == 0 ? from[x / 2] >> 4 : from[x / 2] & 15];
                break;
            case 8:
                to[x] = colours[from[x]];
                break;
            case 24:
                to[x] = 0xff000000 | from[x * 3] | from[x * 3 + 1] << 8 | from[x * 3 + 2] << 16;
                break;
            default:
                to[x] = from[x * 4] | from[x * 4 + 1] << 8 | from[x * 4 + 2] << 16 | uint32_t{from[x * 4 + 3]} << 24;
                alpha |= to[x];
            }
        }
    }
    if (depth == 32 && (alpha & 0xff000000) != 0) return picture;
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
        uint32_t& pixel = picture.pixels[i];
        const size_t x = i % width, row = topDown ? i / width : rows - 1 - i / width;
        const bool background = masked && (mask[row * maskRowSize + x / 8] >> (7 - x % 8) & 1) != 0;
        // Where a cursor would turn the screen's colours round, it is black.
        if (background)
            pixel = (pixel & 0xffffff) == 0 ? 0 : 0xff000000;
        else
            pixel |= 0xff000000;
    }
    return picture;
}

} // namespace

Id::Id(std::string_view wanted)
{
    if (wanted.starts_with('#') && wanted.size() > 1 && wanted.size() < 10 &&
        std::ranges::all_of(wanted.substr(1), Ascii::IsDigit))
        number = static_cast<uint32_t>(std::stoul(std::string(wanted.substr(1))));
    else
        name = Capitals(wanted);
}

struct Module::Impl
{
    explicit Impl(Bytes file);
    void ReadPictureGroup(const Entry& group, const std::map<uint32_t, Bytes>& parts, std::vector<Picture>& pictures);

    std::map<uint32_t, CString> strings;
    std::map<Id, std::vector<MenuItem>> menus;
    std::map<Id, Dialog> dialogs;
    std::map<Id, std::vector<Accelerator>> accelerators;
    std::map<Id, Toolbar> toolbars;
    std::map<Id, Picture> bitmaps;
    std::map<Id, std::vector<Picture>> cursors, icons;
};

Module::Impl::Impl(Bytes file)
{
    const std::vector<Entry> entries = FileReader(file).ReadEntries();
    std::map<uint32_t, Bytes> cursorParts, iconParts;
    for (const Entry& entry : entries) {
        const Reader reader(entry.data);
        switch (entry.type.number) {
        case TYPE_STRING:
            ReadStrings(reader, entry.name.number, strings);
            break;
        case TYPE_MENU:
            menus[entry.name] = ReadMenu(reader);
            break;
        case TYPE_DIALOG:
            dialogs[entry.name] = ReadDialog(reader);
            break;
        case TYPE_ACCELERATOR:
            accelerators[entry.name] = ReadAccelerators(reader);
            break;
        case TYPE_TOOLBAR:
            toolbars[entry.name] = ReadToolbar(reader);
            break;
        case TYPE_BITMAP:
            bitmaps[entry.name] = ReadPicture(reader, false);
            break;
        case TYPE_CURSOR:
            cursorParts[entry.name.number] = entry.data;
            break;
        case TYPE_ICON:
            iconParts[entry.name.number] = entry.data;
            break;
        default:
            break;
        }
    }
    for (const Entry& entry : entries) {
        if (entry.type.number == TYPE_CURSOR_GROUP) ReadPictureGroup(entry, cursorParts, cursors[entry.name]);
        if (entry.type.number == TYPE_ICON_GROUP) ReadPictureGroup(entry, iconParts, icons[entry.name]);
    }
}

// The same cursor or icon in several sizes; each stands in a part of its own.
void Module::Impl::ReadPictureGroup(const Entry& group, const std::map<uint32_t, Bytes>& parts,
                                    std::vector<Picture>& pictures)
{
    Reader reader(group.data);
    reader.Skip(4);
    const uint32_t count = reader.U16();
    Require(count > 0 && count <= parts.size(), "a picture has no part");
    for (uint32_t i = 0; i < count; ++i) {
        reader.Skip(12);
        const auto part = parts.find(reader.U16());
        Require(part != parts.end(), "a picture has no part");
        Reader data(part->second);
        const bool isCursor = group.type.number == TYPE_CURSOR_GROUP;
        const int hotX = isCursor ? data.I16() : 0, hotY = isCursor ? data.I16() : 0;
        Picture picture = ReadPicture(data, true);
        picture.hotX = hotX;
        picture.hotY = hotY;
        pictures.push_back(std::move(picture));
    }
}

ErrorCode Module::Open(const std::string& path, std::shared_ptr<const Module>& module)
{
    return GLog_Guard([&]() -> ErrorCode {
        File file;
        uint64_t length = 0;
        if (const SystemError error = file.Open(path, File::Access::Read, File::Share::All); error != 0)
            return GLog_LogSystemError(error);
        if (const SystemError error = file.GetLength(length); error != 0) return GLog_LogSystemError(error);
        constexpr uint64_t LARGEST = 64 << 20;
        std::vector<uint8_t> bytes(std::min(length, LARGEST));
        size_t done = 0;
        if (const SystemError error = file.Read(bytes.data(), bytes.size(), done); error != 0)
            return GLog_LogSystemError(error);
        bytes.resize(done);
        return Read(bytes, Path::Shown(path), module);
    });
}

ErrorCode Module::Read(std::span<const uint8_t> file, const CString& name, std::shared_ptr<const Module>& module)
{
    return GLog_Guard([&]() -> ErrorCode {
        try {
            module = std::shared_ptr<const Module>(new Module(std::make_unique<Impl>(file)));
            return 0;
        } catch (const Damaged& damaged) {
            return GLog_LogErrorText(CString::Formatted("%s is damaged: %s", name, damaged.what));
        }
    });
}

static std::shared_ptr<const Module>& TheCurrent()
{
    static std::shared_ptr<const Module> current;
    return current;
}

std::shared_ptr<const Module> Module::Current()
{
    return TheCurrent();
}

void Module::SetCurrent(std::shared_ptr<const Module> module)
{
    TheCurrent() = std::move(module);
}

Module::Module(std::unique_ptr<Impl> impl) : m_impl(std::move(impl)) {}
Module::~Module() = default;

template <class Key, class Value>
static const Value* Find(const std::map<Key, Value>& map, const Key& key)
{
    const auto found = map.find(key);
    return found != map.end() ? &found->second : nullptr;
}

template <class Key, class Value>
static std::vector<Key> Keys(const std::map<Key, Value>& map)
{
    std::vector<Key> keys;
    for (const auto& [key, value] : map)
        keys.push_back(key);
    return keys;
}

const CString* Module::String(uint32_t id) const
{
    return Find(m_impl->strings, id);
}

const std::vector<MenuItem>* Module::Menu(const Id& id) const
{
    return Find(m_impl->menus, id);
}

const Dialog* Module::DialogTemplate(const Id& id) const
{
    return Find(m_impl->dialogs, id);
}

const std::vector<Accelerator>* Module::Accelerators(const Id& id) const
{
    return Find(m_impl->accelerators, id);
}

const Toolbar* Module::ToolbarTemplate(const Id& id) const
{
    return Find(m_impl->toolbars, id);
}

const Picture* Module::Bitmap(const Id& id) const
{
    return Find(m_impl->bitmaps, id);
}

const Picture* Module::Cursor(const Id& id) const
{
    const std::vector<Picture>* pictures = Find(m_impl->cursors, id);
    return pictures ? &pictures->front() : nullptr;
}

const Picture* Module::Icon(const Id& id, int size) const
{
    const std::vector<Picture>* pictures = Find(m_impl->icons, id);
    if (!pictures) return nullptr;
    const auto better = [size](const Picture& a, const Picture& b) {
        const bool aFits = a.width >= size, bFits = b.width >= size;
        return aFits != bFits ? aFits : aFits ? a.width < b.width : a.width > b.width;
    };
    return &*std::ranges::min_element(*pictures, better);
}

std::vector<uint32_t> Module::StringIds() const
{
    return Keys(m_impl->strings);
}

std::vector<Id> Module::DialogIds() const
{
    return Keys(m_impl->dialogs);
}

std::vector<Id> Module::MenuIds() const
{
    return Keys(m_impl->menus);
}

} // namespace Resource
