#pragma once

#include <QString>

#include "common/SystemMessage.h"

namespace SystemMessageTranslator {

// The text of a system message, with places for its values.
QString translateSystemMessage(common::SystemMessage message);

} // namespace SystemMessageTranslator
