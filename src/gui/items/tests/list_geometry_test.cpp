#include "gui/items/list_geometry.h"

#include <gtest/gtest.h>

namespace {

TwListGeometry Make(int count, int height, int columns = 1, int rowHeight = 20) {
    TwListGeometry geometry;
    geometry.area = {0, 0, 99, height - 1};
    geometry.count = count;
    geometry.columnCount = columns;
    geometry.columnWidth = 100 / columns;
    geometry.rowHeight = rowHeight;
    geometry.measure = [](int index) { return 10 + index % 3 * 10; }; // 10, 20, 30, and again
    geometry.Update();
    return geometry;
}

TEST(ListGeometry, WhatIsSeenAndHowFarItScrolls) {
    const struct {
        int count, height, columns, rowHeight;
        int visible, page;
        std::vector<std::pair<int, int>> scrolls; // to which row, and which one is first then
    } cases[] = {
        {10, 50, 1, 20, 3, 2, {{9, 8}, {-3, 0}, {5, 5}}},
        {10, 40, 2, 20, 4, 4, {{5, 4}, {9, 6}, {100, 6}}},
        {9, 40, 2, 20, 4, 4, {{9, 6}}}, // the last place stays empty
        {10, 15, 1, 20, 1, 0, {{9, 9}}},
        {2, 50, 1, 20, 3, 2, {{1, 0}}},
        {0, 50, 1, 20, 0, 0, {{1, 0}}},
        {6, 200, 1, 0, 6, 6, {{3, 0}}},
        {6, 65, 1, 0, 4, 3, {{5, 3}}}, // 10 + 20 + 30 fit; so do the last three
        {9, 60, 2, 0, 6, 6, {{8, 3}}},
    };
    for (const auto& each : cases) {
        TwListGeometry geometry = Make(each.count, each.height, each.columns, each.rowHeight);
        const std::string name = std::to_string(&each - cases);
        EXPECT_EQ(geometry.GetVisibleCount(), each.visible) << name;
        EXPECT_EQ(geometry.GetPageCount(), each.page) << name;
        for (const auto& [to, first] : each.scrolls) {
            geometry.ScrollTo(to);
            EXPECT_EQ(geometry.GetFirst(), first) << name;
        }
    }
}

TEST(ListGeometry, RowsAreFoundWhereTheyStand) {
    for (const int columns : {1, 2, 3})
        for (const int rowHeight : {0, 20})
            for (const int first : {0, 4}) {
                TwListGeometry geometry = Make(30, 65, columns, rowHeight);
                geometry.ScrollTo(first);
                const int end = geometry.GetFirst() + geometry.GetVisibleCount();
                for (int i = geometry.GetFirst(); i < end; ++i) {
                    const TwRect rect = geometry.GetRect(i);
                    EXPECT_FALSE(rect.IsEmpty());
                    EXPECT_EQ(geometry.Find({rect.left, rect.top}), i);
                    EXPECT_EQ(geometry.Find({rect.right, std::min(rect.bottom, 64)}), i);
                }
                EXPECT_TRUE(geometry.GetRect(geometry.GetFirst() - 1).IsEmpty());
                EXPECT_TRUE(geometry.GetRect(end).IsEmpty());
                for (const int index : {29, 2, 17, 0}) {
                    geometry.Reveal(index);
                    EXPECT_LE(geometry.GetRect(index).bottom, 64);
                    EXPECT_FALSE(geometry.GetRect(index).IsEmpty());
                }
            }
}

TEST(ListGeometry, PointsBesideTheArea) {
    TwListGeometry geometry = Make(10, 50);
    geometry.ScrollTo(4);
    EXPECT_EQ(geometry.Find({5, -19}), 4);
    EXPECT_EQ(geometry.Find({5, -20}), 3);
    EXPECT_EQ(geometry.Find({5, -500}), 0);
    EXPECT_EQ(geometry.Find({5, 70}), 7);
    EXPECT_EQ(geometry.Find({5, 5000}), 9);
    EXPECT_EQ(Make(2, 100).Find({5, 90}), 1);
    EXPECT_EQ(Make(0, 100).Find({5, 90}), -1);
}

TEST(ListGeometry, BesideTheLastColumnARowIsFoundAtItsHeight) {
    const TwListGeometry geometry = Make(3, 100, 3, 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(geometry.Find({90, geometry.GetRect(i).top}), i);
}

TEST(ListGeometry, NothingDividesByZero) {
    TwListGeometry geometry = Make(10, 0, 1, -1);
    geometry.columnCount = geometry.columnWidth = 0;
    geometry.Update();
    EXPECT_GE(geometry.Find({1000, 1000}), 0);
    geometry.rowHeight = 0;
    geometry.measure = [](int) { return 0; };
    geometry.Update();
    EXPECT_GE(geometry.Find({1000, 1000}), 0);
}

} // namespace
