#include "Platform/Base/settings.h"

#include "Platform/Base/file.h"
#include "Platform/Base/path.h"
#include "Platform/Base/sections.h"

#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <map>
#include <optional>
#include <sys/stat.h>

namespace {

constexpr std::string_view BLANKS = " \t\r\n";
constexpr std::string_view SYSTEM_FILE = "/etc/tabvue/system.ini";
// Stands in the file for a line end inside a value, so that no text can pass for further keys.
constexpr char LINE_END = 11;

std::string_view Trimmed(std::string_view text)
{
    const size_t first = text.find_first_not_of(BLANKS);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(BLANKS) + 1 - first);
}

bool IsQuoted(std::string_view text)
{
    return text.size() >= 2 && text.front() == '"' && text.back() == '"';
}

// What a name may hold so that it reads back as itself.
bool IsName(std::string_view name, char forbidden)
{
    return !name.empty() && Trimmed(name) == name && name.find(forbidden) == name.npos &&
           name.find_first_of("\r\n") == name.npos;
}

std::string Stored(std::string_view value)
{
    std::string stored;
    for (size_t i = 0; i < value.size(); ++i) {
        if (value[i] == '\r' && i + 1 < value.size() && value[i + 1] == '\n') ++i;
        stored += value[i] == '\r' || value[i] == '\n' ? LINE_END : value[i];
    }
    // One pair of quotes is taken away on reading; it keeps blanks at the ends.
    return IsQuoted(stored) || Trimmed(stored) != stored ? '"' + stored + '"' : stored;
}

std::string Read(const SectionedText::Entry& entry)
{
    const std::string& line = entry.lines.front();
    std::string_view stored = Trimmed(std::string_view(line).substr(line.find('=') + 1));
    if (IsQuoted(stored)) stored = stored.substr(1, stored.size() - 2);
    std::string value(stored);
    for (char& c : value)
        if (c == LINE_END) c = '\n';
    return value;
}

// The state of a file on disk: whether it is still the one that was read.
struct Stamp
{
    ino_t file = 0;
    off_t size = -1;
    int64_t modified = 0; // nanoseconds

    explicit Stamp(const std::string& path)
    {
        struct stat status = {};
        if (stat(path.c_str(), &status) != 0) return;
        file = status.st_ino;
        size = status.st_size;
        modified = status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec;
    }
    bool operator==(const Stamp&) const = default;
};

bool g_hasNewChanges = false;

struct Change
{
    std::string section;
    std::string key;
    std::optional<std::string> value; // none: the key goes
};

// One settings file in memory, with the changes that are not written yet.
class Document
{
public:
    explicit Document(std::string path) : m_path(std::move(path)), m_stamp(m_path) { Load(); }

    // The contents as they are now: read again when the file on disk is another one.
    SectionedText& Current()
    {
        if (const Stamp now(m_path); now != m_stamp) {
            m_stamp = now;
            Load();
        }
        return m_text;
    }

    const SectionedText::Entry* Find(std::string_view section, std::string_view key)
    {
        SectionedText::Section* const found = Current().Find(section);
        return found ? found->Find(key) : nullptr;
    }

    void Make(Change change)
    {
        Current();
        if (!Apply(change)) return;
        m_changes.push_back(std::move(change));
        g_hasNewChanges = true;
    }

    SystemError Flush()
    {
        if (m_changes.empty()) return 0;
        Current();
        if (m_failure != 0) Load(); // other rights leave the stamp as it is
        if (m_failure != 0) return m_failure;
        ReplacingFile file;
        if (const SystemError error = file.Open(m_path); error != 0) return error;
        if (const SystemError error = file.Out().Write(m_text.Text(m_lineEnd)); error != 0) return error;
        if (const SystemError error = file.Commit(); error != 0) return error;
        m_changes.clear();
        m_stamp = Stamp(m_path);
        return 0;
    }

private:
    // A file that is there and cannot be read counts as empty, but is never written over.
    void Load()
    {
        m_text.Clear();
        m_lineEnd = "\n";
        std::string bytes;
        m_failure = ReadBytes(bytes);
        if (m_failure == ENOENT) m_failure = 0;
        if (m_failure == 0) Parse(bytes);
        for (const Change& change : m_changes)
            Apply(change);
    }

    SystemError ReadBytes(std::string& bytes) const
    {
        File file;
        if (const SystemError error = file.Open(m_path, File::Access::Read, File::Share::All); error != 0) return error;
        uint64_t length = 0;
        if (const SystemError error = file.GetLength(length); error != 0) return error;
        bytes.resize(length);
        size_t done = 0;
        const SystemError error = file.Read(bytes.data(), bytes.size(), done);
        bytes.resize(done);
        return error;
    }

    void Parse(std::string_view bytes)
    {
        if (const size_t end = bytes.find('\n'); end != bytes.npos && end > 0 && bytes[end - 1] == '\r')
            m_lineEnd = "\r\n";
        while (!bytes.empty()) {
            const size_t end = bytes.find('\n');
            std::string_view line = bytes.substr(0, end);
            bytes.remove_prefix(end == bytes.npos ? bytes.size() : end + 1);
            if (line.ends_with('\r')) line.remove_suffix(1);
            ParseLine(line);
        }
    }

    void ParseLine(std::string_view line)
    {
        const std::string_view text = Trimmed(line);
        if (text.starts_with('[')) {
            m_text.Append(Trimmed(text.substr(1, text.rfind(']') - 1)), line);
            return;
        }
        const size_t equals = text.find('=');
        const bool isKey = equals != text.npos && !text.starts_with(';');
        m_text.Last().Add({std::string(isKey ? Trimmed(text.substr(0, equals)) : ""), {std::string(line)}});
    }

    // False when nothing changes by it.
    bool Apply(const Change& change)
    {
        SectionedText::Section* section = m_text.Find(change.section);
        if (!change.value) {
            if (!section || !section->Find(change.key)) return false;
            section->Remove(change.key);
            return true;
        }
        if (!section) section = &m_text.Append(change.section, '[' + change.section + ']');
        if (SectionedText::Entry* const entry = section->Find(change.key)) {
            if (Read(*entry) == *change.value) return false;
            entry->lines = {entry->key + '=' + Stored(*change.value)};
            return true;
        }
        // Empty lines at the end go on separating the section from the next one.
        auto end = section->entries.end();
        while (end != section->entries.begin() && Trimmed(std::prev(end)->lines.front()).empty())
            --end;
        section->Insert(end, {change.key, {change.key + '=' + Stored(*change.value)}});
        return true;
    }

    std::string m_path;
    Stamp m_stamp;
    SystemError m_failure = 0;
    std::string_view m_lineEnd;
    SectionedText m_text;
    std::vector<Change> m_changes;
};

std::map<std::string, Document, std::less<>>& Documents()
{
    static std::map<std::string, Document, std::less<>> documents;
    return documents;
}

// Null without a path.
Document* Open(std::string_view path)
{
    if (path.empty()) return nullptr;
    const auto found = Documents().find(path);
    if (found != Documents().end()) return &found->second;
    return &Documents().try_emplace(std::string(path), std::string(path)).first->second;
}

std::string UserSystemFile()
{
    return Path::SettingsFolder().empty() ? std::string() : Path::Join(Path::SettingsFolder(), "system.ini");
}

} // namespace

CString Settings::Get(std::string_view path, std::string_view section, std::string_view key,
                      std::string_view defaultValue)
{
    Document* const document = Open(path);
    const SectionedText::Entry* const entry = document ? document->Find(section, key) : nullptr;
    return entry ? CString(Read(*entry)) : CString(defaultValue);
}

int32_t Settings::GetInt(std::string_view path, std::string_view section, std::string_view key, int32_t defaultValue)
{
    if (!Has(path, section, key)) return defaultValue;
    const CString value = Get(path, section, key);
    int32_t number = 0;
    std::from_chars(value.c_str(), value.c_str() + value.GetLength(), number);
    return number;
}

bool Settings::Has(std::string_view path, std::string_view section, std::string_view key)
{
    Document* const document = Open(path);
    return document && document->Find(section, key);
}

SystemError Settings::Set(std::string_view path, std::string_view section, std::string_view key, std::string_view value)
{
    if (!IsName(section, ']') || !IsName(key, '=') || key[0] == '[' || key[0] == ';') return EINVAL;
    if (Document* const document = Open(path))
        document->Make({std::string(section), std::string(key), std::string(value)});
    return 0;
}

void Settings::Remove(std::string_view path, std::string_view section, std::string_view key)
{
    if (Document* const document = Open(path)) document->Make({std::string(section), std::string(key), {}});
}

SystemError Settings::Flush(std::string_view path)
{
    Document* const document = Open(path);
    return document ? document->Flush() : 0;
}

SystemError Settings::Flush()
{
    g_hasNewChanges = false;
    SystemError first = 0;
    for (auto& [path, document] : Documents())
        if (const SystemError error = document.Flush(); first == 0) first = error;
    return first;
}

bool Settings::HasNewChanges()
{
    return g_hasNewChanges;
}

bool Settings::FindSystem(std::string_view section, std::string_view key, CString& value)
{
    for (const std::string& path : {UserSystemFile(), std::string(SYSTEM_FILE)})
        if (Has(path, section, key)) {
            value = Get(path, section, key);
            return true;
        }
    return false;
}

bool Settings::HasSystemSection(std::string_view section)
{
    for (const std::string& path : {UserSystemFile(), std::string(SYSTEM_FILE)})
        if (Document* const document = Open(path); document && document->Current().Find(section)) return true;
    return false;
}
