#pragma once
// What the other machines of a session learn about this one.

enum class PeerState : unsigned char;

PeerState CurrentPeerState();
