#pragma once

#include <string>
#include <vector>

// Prints rows of UTF-8 texts in columns as wide as they need to be. The first row is the heading.
void printTable(const std::vector<std::vector<std::string>>& rows);
