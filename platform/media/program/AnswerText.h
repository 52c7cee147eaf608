#pragma once

#include <string>

// Changes the text of an answer before it is sent.

// Removes the addresses of local networks. The connection still works, since this side calls the browser,
// too.
std::string withoutPrivateAddresses(const std::string& answer);

// Adds the line "a=x-offer" with the session number of the offer. After a reload, a page can then recognise
// an answer to its former offer.
std::string withOfferNamed(const std::string& answer, const std::string& offer);
