#pragma once

#include "server/accounts/accounts.h"
#include "server/limits/options.h"
#include "server/peers/peers.h"

namespace vh::srv {

// Handles a frame of a peer that has to sign in: with a password, by registering, or with a session token.
// A wrong secret is answered and may be tried again; a broken exchange ends the connection.
void signIn(Accounts& accounts, Peer& peer, const net::Frame& frame, const Options& options, Time now);

// Answers the registrations whose accounts are on the disk now, or could not be put there.
void finishRegistrations(Accounts& accounts, Peers& peers, const Options& options, Time now);

}  // namespace vh::srv
