#include "race/rider/Rider.h"

void LoadRiders(bool /*onlyReset*/) {}
void UpdateRider(Rider& /*rider*/) {}
void WriteRider(AlignedStream& /*stream*/, const Rider& /*rider*/) {}
bool ReadRider(AlignedStream& /*stream*/, Rider& /*rider*/)
{
    return true;
}
