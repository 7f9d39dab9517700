#pragma once
// Machines that meet in a network in memory.

#include "net/Lan.h"
#include "net/Session.h"

#include "MemoryNetwork.h"

#include <ctime>
#include <memory>

constexpr uint32_t IpOf(int machine)
{
    return 10u | uint32_t(machine + 1) << 24;
}

struct Machine
{
    Machine(MemoryNetwork& network, int number)
        : wire(network, IpOf(number)), session(Session::Kind::Lan, options, wire, uint32_t(number) * 100)
    {
        name = "Player " + std::to_string(number);
    }
    std::vector<LocalPlayer> Players(int count = 1) const
    {
        std::vector<LocalPlayer> players;
        for (int i = 0; i < count; ++i)
            players.push_back({.name = name + std::string(size_t(i), '+'), .key = uint32_t(wire.sent) + 1});
        return players;
    }

    std::string name;
    SessionOptions options;
    MemoryWire wire;
    Session session;
    PeerState state = PeerState::Lobby;
};

struct Party
{
    explicit Party(int guests, uint64_t seed = 1) : network(seed)
    {
        for (int i = 0; i <= guests; ++i)
            machines.push_back(std::make_unique<Machine>(network, i));
        machines[0]->session.Host(0, machines[0]->Players());
    }
    void Join(int machine, int players = 1, int championship = 0)
    {
        Machine& guest = *machines[size_t(machine)];
        guest.session.Join({IpOf(0), gamePort}, championship, guest.Players(players));
    }
    void JoinAll()
    {
        for (size_t i = 1; i < machines.size(); ++i)
            Join(int(i));
    }
    void Run(int polls)
    {
        for (int i = 0; i < polls; ++i)
        {
            network.Advance();
            const std::clock_t before = std::clock();
            machines[0]->session.Poll(machines[0]->state);
            hostTime += std::clock() - before;
            for (size_t guest = 1; guest < machines.size(); ++guest)
                machines[guest]->session.Poll(machines[guest]->state);
        }
    }
    /// The host begins a race, and goes there.
    void Call()
    {
        machines[0]->session.StartRace();
        machines[0]->state = PeerState::EntersRace;
    }
    /// From the race to the lobby.
    void GoBack(int machine)
    {
        machines[size_t(machine)]->session.LeaveRace();
        machines[size_t(machine)]->state = PeerState::Lobby;
    }
    Session& operator[](int machine) { return machines[size_t(machine)]->session; }

    MemoryNetwork network;
    std::vector<std::unique_ptr<Machine>> machines;
    std::clock_t hostTime = 0; ///< of the processor
};
