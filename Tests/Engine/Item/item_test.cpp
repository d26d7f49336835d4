#include "Engine/Item/item.h"

#include <gtest/gtest.h>

TEST(ItemSet, IsWalkedInAscendingOrder)
{
    GItem_Set set;
    for (const uint32_t item : {5u, 2u, 300u, 5u})
        set.Add(item);
    EXPECT_EQ(set.Remove(4), 0u);
    EXPECT_EQ(set.Remove(301), ERROR_INDEX_OUT_OF_RANGE);
    EXPECT_EQ(set.GetCount(), 3u);
    const auto walk = [&](uint32_t last) {
        std::vector<uint32_t> items;
        EXPECT_EQ(set.ForEach([&](uint32_t item, bool& stop) -> ErrorCode {
            items.push_back(item);
            stop = item == last;
            return 0;
        }),
                  0u);
        return items;
    };
    EXPECT_EQ(walk(300), (std::vector<uint32_t>{2, 5, 300}));
    EXPECT_EQ(walk(5), (std::vector<uint32_t>{2, 5}));
    set.Clear();
    EXPECT_EQ(walk(300), std::vector<uint32_t>());
    EXPECT_EQ(set.Remove(300), 0u);
}
