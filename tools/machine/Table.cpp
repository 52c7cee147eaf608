/*
 * Prints in two passes, because a column's width is known only after the last row. Rows may differ
 * in length.
 */
#include "Table.h"

#include <algorithm>
#include <cstdio>

#include "text/Text.h"

void printTable(const std::vector<std::vector<std::string>>& rows) {
    std::vector<std::size_t> widths;
    for (const auto& row : rows) {
        widths.resize(std::max(widths.size(), row.size()));
        for (std::size_t i = 0; i < row.size(); ++i) {
            // Measures wide text instead of UTF-8 bytes: "é" counts as 1, not 2.
            widths[i] = std::max(widths[i], text::toWide(row[i]).size());
        }
    }
    for (const auto& row : rows) {
        std::string line;
        for (std::size_t i = 0; i < row.size(); ++i) {
            line += row[i];
            // With width 5, "ab" gets 3 + 2 spaces. The last cell gets none.
            if (i + 1 < row.size()) line.append(widths[i] - text::toWide(row[i]).size() + 2, ' ');
        }
        std::puts(line.c_str());
    }
}
