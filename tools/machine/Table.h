#pragma once

#include <string>
#include <vector>

// Prints UTF-8 texts in columns. The first row is the heading.
void printTable(const std::vector<std::vector<std::string>>& rows);
