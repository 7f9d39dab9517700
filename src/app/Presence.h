#pragma once
// What the other machines of a session learn of this one.

enum class PeerState : unsigned char;

PeerState WhereWeAre();
