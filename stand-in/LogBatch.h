#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Returns the events of a log batch as their original texts. A parser would round numbers and drop repeated
// members. Returns nothing when the text is no batch: {"Records": {..., "events": [{...}, ...]}}.
std::optional<std::vector<std::string_view>> eventsOf(std::string_view batch);
