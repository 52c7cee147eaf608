#pragma once

#include <QString>

#include "common/SystemMessage.h"

namespace SystemMessageTranslator {

// The text of a system message, with places for its values. Empty for a message that has none.
QString translateSystemMessage(common::SystemMessage message);

} // namespace SystemMessageTranslator
