#pragma once

#include "gui/core/layout.h"

#include <array>

/// Rows and columns. It takes the height that it needs from the top; its columns share the width.
///
/// A control may cover several cells: `SetColumnSpan` leaves room for it. Cells below one that covers several
/// rows are for the caller to skip.
class TwLayoutGrid : public TwLayout {
public:
    static constexpr int MaxColumns = 32;

    TwLayoutGrid(TwControl* owner, int columns, int rows = 0);

    void AppendControl(TwControl* control) override;
    void ReleaseControl(TwControl* control) override;
    /// What lies in columns that go leaves the layout.
    void SetColumnCount(int count);
    /// What lies in rows that go is placed no more.
    void SetRowCount(int count);
    /// The next control begins a row.
    void AddRow();
    void SkipCells(int count);
    /// Of the control that was appended last.
    void SetColumnSpan(TwControl* control, int span);

    void LoadFromXml(const TwXMLItem& element) override;
    void LoadPlacementFromXml(TwControl* control, const TwXMLItem& element) override;

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;
    uint8_t GetPlasticity() const override { return TwLayout::GetPlasticity() & (verticalFill ? 3 : 1); }

    bool verticalFill = false; // rows with a ratio share the height
    int columnGroupCount = 0;  // columns that many places apart are alike; 0: none are

private:
    struct Row {
        std::array<TwControl*, MaxColumns> cells{};
        int height = 0, weight = 0;
        bool isPlastic = true; // the heights follow from the widths
    };
    struct Column {
        int width = 0, weight = 0;
    };
    using Columns = std::array<Column, MaxColumns>;

    template<class F> void ForEachCell(const F& call) const;
    int GetSpan(const TwControl& control, int column) const;
    void MeasureRows(Measure measure, bool asPlaced);
    void ShareHeight(int height);
    Columns MeasureColumns(bool arranging, Measure measure);
    void WidenForSpans(Columns& columns, bool arranging, Measure measure);
    void MakeGroupsAlike(Columns& columns) const;
    void MeasurePlasticRows(const Columns& columns);
    int GetUsedColumnCount(const Columns& columns) const;
    int GetWidth(const Columns& columns, int first, int count) const;

    int columnCount_;
    std::vector<Row> rows_;
    int fillRow_ = 0, fillColumn_ = 0; // of the next control
};
