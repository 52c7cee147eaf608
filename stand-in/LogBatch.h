#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The events of a log batch in their own text: a parser would round numbers and drop repeated members.
// Nothing when it isn't a batch: {"Records": {..., "events": [{...}, ...]}}.
std::optional<std::vector<std::string_view>> eventsOf(std::string_view batch);
