#include "Platform/Base/module.h"

#include "Platform/Base/path.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>

using namespace Resource;

namespace {

std::vector<uint8_t> ReadFile(const std::string& name)
{
    std::ifstream file(Path::Join(Path::ProgramFolder(), name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The reader's every answer, so that the sanitizers see what is behind them.
size_t LookAtEverything(const Module& module)
{
    size_t seen = 0;
    for (const uint32_t id : module.StringIds())
        seen += static_cast<size_t>(module.String(id)->GetLength());
    for (const Id& id : module.DialogIds())
        seen += module.DialogTemplate(id)->controls.size();
    for (const Id& id : module.MenuIds())
        seen += module.Menu(id)->size();
    return seen;
}

} // namespace

TEST(Module, GivesEveryKindOfResource)
{
    std::shared_ptr<const Module> module;
    ASSERT_EQ(Module::Open(Path::Join(Path::ProgramFolder(), "every_kind.dll"), module), 0u);

    EXPECT_EQ(module->StringIds(), (std::vector<uint32_t>{7, 4711}));
    EXPECT_EQ(*module->String(7), "S\xe9v\xe8re: \x93%s\x94");
    EXPECT_EQ(*module->String(4711), "two\nlines");
    EXPECT_EQ(module->String(8), nullptr);

    const Dialog* dialog = module->DialogTemplate("#100");
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->caption, "P\xe9riode");
    EXPECT_EQ(dialog->font, "MS Shell Dlg");
    EXPECT_EQ(dialog->pointSize, 8);
    EXPECT_EQ(dialog->helpId, 4242u);
    EXPECT_EQ(dialog->width, 200);
    ASSERT_EQ(dialog->controls.size(), 4u);
    EXPECT_EQ(dialog->controls[0].id, 0xffffffffu);
    EXPECT_EQ(dialog->controls[0].text, "&Name:");
    EXPECT_EQ(dialog->controls[0].windowClass, "STATIC");
    EXPECT_EQ(dialog->controls[1].windowClass, "EDIT");
    EXPECT_EQ(dialog->controls[1].helpId, 77u);
    EXPECT_EQ(dialog->controls[2].windowClass, "MSCTLS_UPDOWN32");
    EXPECT_EQ(dialog->controls[3].id, 1u);
    EXPECT_EQ(dialog->controls[3].y, 80);

    dialog = module->DialogTemplate(101);
    ASSERT_TRUE(dialog);
    ASSERT_EQ(dialog->controls.size(), 2u);
    EXPECT_EQ(dialog->controls[0].picture, 32u);
    EXPECT_EQ(dialog->controls[0].id, 0xffffffffu);
    EXPECT_EQ(dialog->controls[1].windowClass, "COMBOBOX");
    EXPECT_EQ(dialog->controls[1].style & 3, 3u);

    const std::vector<MenuItem>* menu = module->Menu(200);
    ASSERT_TRUE(menu);
    ASSERT_EQ(menu->size(), 2u);
    const std::vector<MenuItem>& file = menu->front().items;
    ASSERT_EQ(file.size(), 3u);
    EXPECT_EQ(file[0].text, "&Open\x85\tCtrl+O");
    EXPECT_EQ(file[0].id, 57601u);
    EXPECT_TRUE(file[1].separator);
    EXPECT_TRUE(file[2].popup && file[2].items[0].grayed);
    EXPECT_TRUE(menu->back().checked);

    menu = module->Menu(201);
    ASSERT_TRUE(menu);
    ASSERT_EQ(menu->front().items.size(), 3u);
    EXPECT_TRUE(menu->front().items[1].separator);
    EXPECT_EQ(menu->front().items[2].id, 302u);

    const std::vector<Accelerator>* keys = module->Accelerators(300);
    ASSERT_TRUE(keys);
    ASSERT_EQ(keys->size(), 3u);
    EXPECT_TRUE(keys->at(0).key == 'O' && keys->at(0).control && keys->at(0).virtualKey);
    EXPECT_TRUE(keys->at(1).key == 0x70 && keys->at(1).shift && keys->at(1).alt && !keys->at(1).control);
    EXPECT_TRUE(keys->at(2).key == 'z' && !keys->at(2).virtualKey);

    const Toolbar* toolbar = module->ToolbarTemplate(400);
    ASSERT_TRUE(toolbar);
    EXPECT_EQ(toolbar->height, 18);
    EXPECT_EQ(toolbar->commands, (std::vector<uint32_t>{57600, 0, 31313}));

    const Picture* picture = module->Bitmap(500);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->pixels, (std::vector<uint32_t>{0xff0000ff, 0xffffffff, 0xffff0000, 0xff00ff00}));

    picture = module->Cursor("Arrow");
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->hotX, 1);
    EXPECT_EQ(picture->height, 2);
    EXPECT_EQ(picture->pixels, (std::vector<uint32_t>{0xff000000, 0, 0xffffffff, 0xffffffff}));

    ASSERT_TRUE(module->Icon(32));
    EXPECT_EQ(module->Icon(32, 1)->pixels, (std::vector<uint32_t>{0x80030201}));
    EXPECT_EQ(module->Icon(32, 16)->pixels, (std::vector<uint32_t>(4, 0xff060504)));
}

// Whatever a damaged file says, nothing outside it is read: it opens, or it is refused.
TEST(Module, DamagedFilesAreReadOrRefused)
{
    const std::vector<uint8_t> whole = ReadFile("every_kind.dll");
    ASSERT_FALSE(whole.empty());
    std::shared_ptr<const Module> module;
    size_t refused = 0, seen = 0;
    const auto open = [&](const std::vector<uint8_t>& bytes) {
        if (Module::Read(bytes, "damaged", module) == 0)
            seen += LookAtEverything(*module);
        else
            ++refused;
    };
    for (size_t length = 0; length < whole.size(); length += 13)
        open(std::vector<uint8_t>(whole.begin(), whole.begin() + static_cast<long>(length)));
    const size_t cut = refused;
    EXPECT_GT(cut, whole.size() / 13 / 2);

    std::mt19937 random(1);
    for (int i = 0; i < 4000; ++i) {
        std::vector<uint8_t> bytes = whole;
        for (auto flips = 1 + random() % 3; flips > 0; --flips)
            bytes[random() % bytes.size()] ^= static_cast<uint8_t>(1 << random() % 8);
        open(bytes);
    }
    EXPECT_GT(refused, cut + 100);
    EXPECT_GT(seen, 0u);
}
