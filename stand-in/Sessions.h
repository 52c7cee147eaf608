#pragma once

#include <memory>

#include "Page.h"
#include "Session.h"

// Clients hold their sessions on links under this path.
inline constexpr std::string_view sessionPath = "/session";

// The support sessions of this service. When it is given a folder, they are kept in "sessions" there, a file
// each, and known again after a restart.
class Sessions {
public:
    Sessions(Page& page, const std::filesystem::path& folder);

    // Without a PIN, it gets a random one.
    Session& open(std::string pin = {});
    // On a computer where nobody has to be. Who is signed in there may be asked first.
    Session& openOn(unsigned device, std::string_view technician, bool isAsked = false);
    // Throws when there is none.
    Session& find(unsigned number) const;
    Session& findFile(const std::string& guid) const;
    const std::vector<std::unique_ptr<Session>>& all() const { return _all; }

    // Lets a client in that knows a PIN.
    Response admit(Request& request) const;
    // What a download hands to a client, its params.json. With ?pin=PIN it asks for the session itself, with
    // ?session=ID it goes straight there. Without either, an agent gets a new one.
    Response parameters(Request& request);

    // Where a customer's own application finds them, which knows a PIN.
    Response parametersAddress(Request& request) const;

    // A message on a link for sessions. Returns its name; empty for what only repeats itself.
    std::string take(Session::Client& client, const std::string& message);
    void leave(const Session::Client& client);

private:
    unsigned nextNumber() const { return static_cast<unsigned>(_all.size() + 1); }
    Journal nextJournal() const;
    Session& add(Session::Facts facts);
    template <class Fits>
    Session* findOpen(Fits fits) const;
    Session* findPin(const std::string& pin) const;

    SessionMessages _messages;
    const Session::TellPage _tellPage;
    const std::filesystem::path _folder;
    std::vector<std::unique_ptr<Session>> _all;
};
