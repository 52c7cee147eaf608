#pragma once

#include <string>

// Changes to the text of an answer before it leaves.

// Names no address of a local network in it. A browser is still reached, as we call it too.
std::string withoutPrivateAddresses(const std::string& answer);

// Says to which offer it belongs, as a=x-offer with the number of the offer's session: a page that was loaded
// anew may otherwise take the answer to the former one for its own.
std::string withOfferNamed(const std::string& answer, const std::string& offer);
