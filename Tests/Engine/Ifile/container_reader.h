#pragma once

#include <cstdint>
#include <fstream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

// A second reader of container files, made from Docs/table-file.md alone and sharing nothing with the program. It reads
// slowly and plainly, and throws at whatever does not fit.
class ContainerReader
{
public:
    struct Component
    {
        int size = 0; // bytes of an element
        bool marked = false;
        std::vector<int> dimensions;
        std::string elements;

        bool operator==(const Component&) const = default;
    };

    explicit ContainerReader(const std::string& path)
    {
        std::ifstream file(path, std::ios::binary);
        m_bytes.assign(std::istreambuf_iterator<char>(file), {});
        if (m_bytes.size() < 992) throw std::runtime_error("too short");
        m_directory = Number(12, 4);
        const uint64_t extents = Number(4, 4);
        for (int i = 0; i < 64; ++i)
            Claim(Number(extents + 8 * i, 4), Number(extents + 8 * i + 4, 4), "free");
        for (int subfile = 0; subfile < 32; ++subfile)
            ReadSubfile(subfile);
    }

    int Version() const { return static_cast<int>(Number(0, 2)); }
    uint64_t Count(int subfile) const { return Number(m_directory + 14 * subfile + 8, 4); }
    uint64_t Capacity(int subfile) const { return Number(m_directory + 14 * subfile + 4, 4); }
    // Only what is present.
    const std::map<std::pair<int, uint64_t>, Component>& Components() const { return m_components; }
    const std::string& Bytes() const { return m_bytes; }
    std::string Block(int subfile, uint64_t component) const { return m_blocks.at({subfile, component}); }

private:
    uint64_t Number(uint64_t at, int width) const
    {
        uint64_t value = 0;
        for (int i = width - 1; i >= 0; --i)
            value = value * 256 + static_cast<unsigned char>(m_bytes.at(at + i));
        return value;
    }

    // No byte may belong to two things.
    void Claim(uint64_t at, uint64_t size, const char* what)
    {
        if (size == 0) return;
        if (at < 992 || at + size > m_bytes.size()) throw std::runtime_error(std::string("outside the file: ") + what);
        const auto next = m_claimed.lower_bound(at);
        if (next != m_claimed.end() && next->first < at + size) throw std::runtime_error(std::string("twice: ") + what);
        if (next != m_claimed.begin() && std::prev(next)->second > at)
            throw std::runtime_error(std::string("twice: ") + what);
        m_claimed[at] = at + size;
    }

    void ReadSubfile(int subfile)
    {
        const uint64_t entry = m_directory + 14 * subfile;
        const uint64_t index = Number(entry, 4);
        const uint64_t capacity = Number(entry + 4, 4);
        if (capacity == 0) return;
        const bool paged = Number(entry + 12, 2) % 2 == 1;
        if (paged)
            Claim(index, capacity / 4096 * 4, "list of pages");
        else
            Claim(index, capacity * 8, "index");
        for (uint64_t component = 0; component < capacity; ++component) {
            const uint64_t page = paged ? Number(index + component / 4096 * 4, 4) % 0x80000000 : index;
            if (paged && component % 4096 == 0) Claim(page, 32768, "index page");
            const uint64_t place = page + (paged ? component % 4096 : component) * 8;
            const uint64_t offset = Number(place, 4);
            if (offset == 0) continue;
            const uint64_t stored = Number(place + 4, 2);
            const uint64_t allocated = Number(place + 6, 2);
            if (stored > allocated) throw std::runtime_error("more stored than allocated");
            if (component >= Count(subfile)) throw std::runtime_error("component past the count");
            Claim(offset, allocated, "component");
            m_blocks[{subfile, component}] = m_bytes.substr(offset, stored);
            m_components[{subfile, component}] = Decode(m_bytes.substr(offset, stored));
        }
    }

    static Component Decode(const std::string& block)
    {
        const auto byte = [&](size_t at) { return static_cast<unsigned>(static_cast<unsigned char>(block.at(at))); };
        Component component;
        component.size = static_cast<int>(byte(0) % 16);
        component.marked = byte(0) / 32 % 2 == 1;
        size_t count = 1;
        size_t at = 2;
        for (unsigned i = 0; i < byte(1); ++i, at += 2) {
            component.dimensions.push_back(static_cast<int>(byte(at) + 256 * byte(at + 1)));
            count *= static_cast<size_t>(component.dimensions.back());
        }
        const auto size = static_cast<size_t>(component.size);
        if (byte(0) < 128) {
            component.elements = block.substr(at, count * size);
            if (at + count * size != block.size()) throw std::runtime_error("length of a plain block");
            return component;
        }
        size_t next = at + ((count - 1) / 16 + 1) * 2;
        for (size_t i = 0; i < count; ++i) {
            const unsigned word = byte(at + i / 16 * 2) + 256 * byte(at + i / 16 * 2 + 1);
            const bool present = (word >> (15 - i % 16)) % 2 == 1;
            component.elements += present ? block.substr(next, size) : std::string(size, '\0');
            if (present) next += size;
        }
        if (next != block.size()) throw std::runtime_error("length of a block without zeros");
        return component;
    }

    std::string m_bytes;
    uint64_t m_directory = 0;
    std::map<uint64_t, uint64_t> m_claimed;
    std::map<std::pair<int, uint64_t>, Component> m_components;
    std::map<std::pair<int, uint64_t>, std::string> m_blocks;
};
