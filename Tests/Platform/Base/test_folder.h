#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// A folder of a test's own, gone at its end.
class TestFolder
{
public:
    TestFolder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "tabvue-test-XXXXXX").native();
        m_path = mkdtemp(name.data());
    }
    ~TestFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    const std::string& Path() const { return m_path; }
    std::string operator/(const std::string& name) const { return m_path + "/" + name; }

    std::string Write(const std::string& name, const std::string& contents) const
    {
        std::ofstream(*this / name, std::ios::binary) << contents;
        return *this / name;
    }
    std::string Read(const std::string& name) const
    {
        std::ifstream file(*this / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    size_t Count() const { return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(m_path), {})); }

private:
    std::string m_path;
};
