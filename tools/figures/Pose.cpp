#include "Pose.h"

#include <algorithm>
#include <sstream>

// Where hand and foot meet the bike, in the standing figure
constexpr Vector3 holdOfHand{0.775f, 1.376f, -0.012f}, ballOfFoot{0.108f, 0.002f, 0.105f};

// Reading

Poses::Poses(const Bones& bones, const std::filesystem::path& source) : bones(bones)
{
    SourceLines lines(source);
    Entry* entry = nullptr;
    while (lines.NextLine())
    {
        if (lines.IsIndented())
        {
            if (!entry)
                lines.Fail("this belongs to no pose");
            ReadPart(lines, *entry);
            continue;
        }
        const std::string word = lines.Word(), name = lines.Word();
        if (word == "place")
            places[name] = lines.Point("a coordinate");
        else if (word == "pose" || word == "move")
        {
            entry = &entries[name];
            *entry = {word == "move", {}};
            while (!lines.AtEnd()) // made of others
            {
                const std::string other = lines.Word();
                const auto found = entries.find(other);
                if (found == entries.end() || found->second.adds != entry->adds)
                    lines.Fail("there is no " + word + " \"" + other + "\" above");
                entry->changes.insert(entry->changes.end(), found->second.changes.begin(),
                                      found->second.changes.end());
            }
        }
        else
            lines.Fail("unknown word \"" + word + "\"");
    }
}

void Poses::ReadPart(SourceLines& lines, Entry& entry)
{
    static const std::map<std::string, std::vector<std::string>> parts = {
        {"hips", {"", "bow", "turn", "tilt", "spin", "roll", "flip"}},
        {"back", {"bow", "turn", "tilt"}},
        {"head", {"bow", "turn", "tilt", "loose"}},
        {"hands", {"grip", "at", "on", "elbow", "palm", "close"}},
        {"feet", {"peg", "at", "on", "ground", "knee", "heel", "out"}},
        {"lying", {"", "over"}}};
    const std::string part = lines.Word();
    const std::string kind = part == "hand.l" || part == "hand.r"   ? "hands"
                             : part == "foot.l" || part == "foot.r" ? "feet"
                                                                    : part;
    const auto known = parts.find(kind);
    if (known == parts.end())
        lines.Fail("unknown part \"" + part + "\"");
    while (!lines.AtEnd())
    {
        Change change{part, lines.IsNumberNext() ? "" : lines.Word(), {}};
        while (!lines.AtEnd() && lines.IsNumberNext())
            change.values.push_back(lines.Number("a value"));
        const std::vector<std::string>& words = known->second;
        if (std::find(words.begin(), words.end(), change.word) == words.end())
            lines.Fail("\"" + part + "\" has no \"" + change.word + "\"");
        const std::string& word = change.word;
        const size_t count = word == "at" || word == "on" || (kind == "hips" && word.empty()) ? 3
                             : word == "ground"                                               ? 2
                             : word == "grip" || word == "peg" || word == "loose"             ? 0
                                                                                              : 1;
        if (change.values.size() != count)
            lines.Fail("expected " + std::to_string(count) + " numbers behind \"" + part + " " + word + "\"");
        entry.changes.push_back(change);
    }
}

static void Set(float& value, float to, bool adds, float share)
{
    value = adds ? value + to * share : value + (to - value) * share;
}

static void SetHold(Hold& hold, const std::string& word, const std::vector<float>& values, bool mirrored,
                    bool adds, float share)
{
    const auto move = [&](Hold::Place place, const Vector3& to)
    {
        const Vector3 own = mirrored ? Mirror(to) : to;
        if (!adds && hold.place != place)
        {
            if (share < 0.5f)
                return;
            hold.place = place;
            hold.at = own;
            return;
        }
        for (int i = 0; i < 3; ++i)
            Set(hold.at[i], own[i], adds, share);
    };
    if (word == "grip" || word == "peg")
    {
        hold.place = share < 0.5f ? hold.place : Hold::Bike;
        hold.at = {};
    }
    else if (word == "at")
        move(adds ? hold.place : Hold::Body, {values[0], values[1], values[2]});
    else if (word == "on")
        move(adds ? hold.place : Hold::Space, {values[0], values[1], values[2]});
    else if (word == "ground")
        move(adds ? hold.place : Hold::Ground, {values[0], 0, values[1]});
    else
        Set(word == "elbow" || word == "knee"  ? hold.joint
            : word == "palm" || word == "heel" ? hold.first
                                               : hold.second,
            values[0], adds, share);
}

static void SetTurn(Vector3& turn, const std::string& word, float value, bool adds, float share)
{
    Set(word == "bow" ? turn.x : word == "turn" ? turn.y : turn.z, value, adds, share);
}

void Poses::Apply(Pose& pose, const Entry& entry, float share)
{
    const bool adds = entry.adds;
    for (const auto& [part, word, values] : entry.changes)
    {
        if (part == "lying")
            Set(word.empty() ? pose.lying : pose.over, values[0], adds, share);
        else if (part == "hips" && word.empty())
            for (int i = 0; i < 3; ++i)
                Set(pose.hips[i], values[size_t(i)], adds, share);
        else if (part == "hips" && (word == "spin" || word == "roll" || word == "flip"))
            Set(word == "spin" ? pose.spin : word == "roll" ? pose.roll : pose.flip, values[0], adds, share);
        else if (part == "hips")
            SetTurn(pose.hipsTurn, word, values[0], adds, share);
        else if (part == "back")
            SetTurn(pose.back, word, values[0], adds, share);
        else if (part == "head" && word == "loose")
            pose.head.place = Hold::Body;
        else if (part == "head")
        {
            SetTurn(pose.head.turn, word, values[0], adds, share);
        }
        else
        {
            Hold* const holds = part[0] == 'h' ? pose.hand : pose.foot;
            const bool isPair = part.find('.') == std::string::npos; // given for the left
            for (const int side : {0, 1})
                if (isPair || part.back() == "lr"[side])
                    SetHold(holds[side], word, values, isPair && side == 1, adds, share);
        }
    }
}

Pose Poses::Find(const std::string& words) const
{
    Pose pose;
    pose.head.place = Hold::Space;
    std::istringstream stream(words);
    for (std::string word; std::getline(stream, word, '+');)
    {
        float share = 1;
        if (const size_t star = word.find('*'); star != std::string::npos)
        {
            share = std::strtof(word.c_str() + star + 1, nullptr);
            word.resize(star);
        }
        const auto found = entries.find(word);
        if (found == entries.end())
            throw std::invalid_argument("there is no pose \"" + word + "\"");
        Apply(pose, found->second, share);
    }
    return pose;
}

// Mixing

template <class Value>
static auto Blend(const Poses::Mix& mix, Value value)
{
    auto sum = value(*mix.poses[0]) * mix.shares[0];
    for (int i = 1; i < 4; ++i)
        sum = sum + value(*mix.poses[i]) * mix.shares[i];
    return sum;
}

/// A mean of rotations that are near one another. The one with the larger of the two middle shares sets their signs.
template <class Value>
static Matrix3 BlendRotation(const Poses::Mix& mix, Value value)
{
    const Quaternion base = MatrixToQuaternion(value(*mix.poses[mix.shares[1] >= mix.shares[2] ? 1 : 2]));
    Quaternion sum{0, 0, 0, 0};
    for (int i = 0; i < 4; ++i)
    {
        if (mix.shares[i] == 0)
            continue;
        const Quaternion q = MatrixToQuaternion(value(*mix.poses[i]));
        const float sign = q.x * base.x + q.y * base.y + q.z * base.z + q.w * base.w < 0 ? -1.0f : 1.0f;
        const float share = mix.shares[i] * sign;
        sum = {sum.x + q.x * share, sum.y + q.y * share, sum.z + q.z * share, sum.w + q.w * share};
    }
    NormaliseQuaternion(sum);
    return QuaternionToMatrix3(sum);
}

/// The rotation that leads two directions, at right angles to each other, to two others.
static Matrix3 Between(const Vector3& a, const Vector3& b, const Vector3& toA, const Vector3& toB)
{
    const Matrix3 from{{a, b, Cross(a, b)}}, to{{toA, toB, Cross(toA, toB)}};
    return Transpose(from) * to;
}

static Vector3 Without(const Vector3& v, const Vector3& unit)
{
    return v - unit * Dot(v, unit);
}

// Placing

int Poses::Bone(const char* name, int side) const
{
    return bones.Find(std::string(name) + (side == 0 ? ".l" : side == 1 ? ".r" : ""));
}

/// Puts a bone on its parent, turned as a whole by `rotation`.
void Poses::Attach(Posture& posture, int bone, const Matrix3& rotation) const
{
    const ::Bone& b = bones[size_t(bone)];
    const Vector3 joint = Vec3TransformByMatrix(b.joint, posture[size_t(b.parent)]);
    posture[size_t(bone)] = {rotation, joint - b.joint * rotation};
}

void Poses::Reach(Posture& posture, int upper, int lower, const Vector3& end, const Vector3& place,
                  const Vector3& pole, const Vector3& folds) const
{
    const ::Bone &first = bones[size_t(upper)], &second = bones[size_t(lower)];
    const Vector3 from = Vec3TransformByMatrix(first.joint, posture[size_t(first.parent)]);
    const float a = Vec3Length(second.joint - first.joint), b = Vec3Length(end - second.joint);
    Vector3 way = place - from;
    const float far = std::clamp(Vec3Length(way), std::fabs(a - b) + 0.02f, (a + b) * 0.995f);
    way = Vec3Normalise(way);
    const Vector3 side = Vec3Normalise(Without(pole, way));
    const float forward = (a * a - b * b + far * far) / (2 * far);
    const Vector3 middle = from + way * forward + side * std::sqrt(std::max(a * a - forward * forward, 0.0f));
    const Vector3 toMiddle = Vec3Normalise(middle - from), toEnd = Vec3Normalise(from + way * far - middle);
    const Vector3 axis = Vec3Normalise(Cross(toMiddle, -side)); // the hinge
    const auto turn = [&](const Vector3& bone, const Vector3& to)
    {
        const Vector3 along = Vec3Normalise(bone);
        return Between(along, Vec3Normalise(Without(folds, along)), to, Cross(axis, to));
    };
    Attach(posture, upper, turn(second.joint - first.joint, toMiddle));
    Attach(posture, lower, turn(end - second.joint, toEnd));
}

Transform Poses::HoldHead(const Mix& mix, const Transform& chest) const
{
    return {BlendRotation(mix,
                          [&](const Pose& pose) {
                              return pose.head.place == Hold::Body ? Turn(pose.head.turn) * chest.rotation
                                                                   : Turn(pose.head.turn);
                          }),
            {}};
}

void Poses::PlaceArm(const Mix& mix, int side, Posture& posture) const
{
    const float out = side == 0 ? 1.0f : -1.0f;
    const auto own = [&](const Vector3& v) { return side == 0 ? v : Mirror(v); };
    const int shoulder = Bone("shoulder", side), arm = Bone("arm", side), forearm = Bone("forearm", side),
              hand = Bone("hand", side), fingers = Bone("fingers", side);
    const Transform chest = posture[size_t(bones.Find("chest"))];
    const Vector3 wristJoint = bones[size_t(hand)].joint;
    const Vector3 along = own({1, 0, 0}), folds{0, 0, 1};

    // Along the bar, towards the thumb
    const Vector3 bar = own(Vec3Normalise(places.at("bar")));
    const auto wristAt = [&](const Pose& pose, const Matrix3& gripping)
    {
        const Hold& hold = pose.hand[side];
        if (hold.place == Hold::Bike)
            return own(places.at("grip")) + hold.at - (own(holdOfHand) - wristJoint) * gripping;
        if (hold.place == Hold::Body)
            return Vec3TransformByMatrix(hold.at, chest);
        return hold.at;
    };
    const float elbow = Blend(mix, [&](const Pose& pose) { return pose.hand[side].joint; }) * degree;
    const Vector3 pole =
        Vector3{out * std::sin(elbow), -std::cos(elbow), -0.35f} * PartOf(chest.rotation, 0.6f);

    constexpr float fromFace = 0.21f;
    const Vector3 face = Vec3TransformByMatrix({0, 1.64f, 0.03f}, posture[size_t(bones.Find("head"))]);
    Vector3 forwards{0, 0, 1}; // of the hand that grips: about as the forearm comes
    for (int step = 0; step < 5; ++step)
    {
        const Vector3 ahead = Vec3Normalise(Without(forwards, bar));
        const float throttle =
            Blend(mix, [&](const Pose& pose)
                  { return pose.hand[side].place == Hold::Bike ? pose.hand[side].first : 0; });
        const Matrix3 gripping = Between(own({1, 0, 0}), {0, 0, 1}, ahead, bar) *
                                 RotationFromAxisAngle(bar, out * throttle * degree);
        Vector3 wrist = Blend(mix, [&](const Pose& pose) { return wristAt(pose, gripping); });
        if (const Vector3 from = wrist - face;
            Vec3Length(from) < fromFace) // round the helmet, not through it
            wrist = face + Vec3Normalise(from) * fromFace;

        // The collar bone moves along a little.
        const Vector3 towards = Vec3Normalise(
            (wrist - Vec3TransformByMatrix(bones[size_t(arm)].joint, chest)) * Transpose(chest.rotation));
        const Matrix3 shrug =
            RotationFromAxisAngle({0, 0, 1}, out * std::max(towards.y + 0.1f, 0.0f) * 0.45f) *
            RotationFromAxisAngle({0, 1, 0}, -out * towards.z * 0.25f);
        Attach(posture, shoulder, shrug * chest.rotation);
        Reach(posture, arm, forearm, wristJoint, wrist, pole, folds);

        const Matrix3 lower = posture[size_t(forearm)].rotation;
        const Matrix3 turned =
            BlendRotation(mix,
                          [&](const Pose& pose)
                          {
                              const Hold& hold = pose.hand[side];
                              return hold.place == Hold::Bike
                                         ? gripping
                                         : RotationFromAxisAngle(along, hold.first * degree) * lower;
                          });
        // The forearm twists with the hand, or the wrist would be wrung.
        const Vector3 way = along * lower;
        const Vector3 thumb = Vec3Normalise(Without(folds * turned, way)), now = folds * lower;
        const float twist = std::atan2(Dot(Cross(now, thumb), way), Dot(now, thumb));
        Attach(posture, forearm, lower * RotationFromAxisAngle(way, twist * 0.6f));
        Attach(posture, hand, turned);
        forwards = along * lower;
    }
    const float close =
        Blend(mix, [&](const Pose& pose)
              { return pose.hand[side].place == Hold::Bike ? 1.0f : pose.hand[side].second; });
    Attach(posture, fingers,
           RotationFromAxisAngle({0, 0, 1}, -out * 80 * degree * close) * posture[size_t(hand)].rotation);
}

void Poses::PlaceLeg(const Mix& mix, int side, Posture& posture) const
{
    const float out = side == 0 ? 1.0f : -1.0f;
    const auto own = [&](const Vector3& v) { return side == 0 ? v : Mirror(v); };
    const int thigh = Bone("thigh", side), shin = Bone("shin", side), foot = Bone("foot", side);
    const Transform hips = posture[0];
    const Vector3 ankle = bones[size_t(foot)].joint;
    const auto soleTurn = [&](const Pose& pose)
    { return Turn(pose.foot[side].first, out * pose.foot[side].second, 0); };
    const Vector3 place = Blend(mix,
                                [&](const Pose& pose)
                                {
                                    const Hold& hold = pose.foot[side];
                                    if (hold.place == Hold::Body)
                                        return Vec3TransformByMatrix(hold.at, hips);
                                    if (hold.place == Hold::Space)
                                        return hold.at;
                                    const Vector3 ball =
                                        hold.place == Hold::Bike ? own(places.at("peg")) + hold.at : hold.at;
                                    return ball - (own(ballOfFoot) - ankle) * soleTurn(pose);
                                });
    const float knee = Blend(mix, [&](const Pose& pose) { return pose.foot[side].joint; }) * degree;
    const Vector3 ahead{out * std::sin(knee), 0.3f, std::cos(knee)};
    const Vector3 pole =
        Blend(mix, [&](const Pose& pose)
              { return pose.foot[side].place == Hold::Bike ? ahead : ahead * hips.rotation; });
    Reach(posture, thigh, shin, ankle, place, pole, {0, 0, -1});
    Attach(posture, foot,
           BlendRotation(mix,
                         [&](const Pose& pose)
                         {
                             const Hold& hold = pose.foot[side];
                             const bool isFree = hold.place == Hold::Body || hold.place == Hold::Space;
                             return isFree ? soleTurn(pose) * posture[size_t(shin)].rotation : soleTurn(pose);
                         }));
}

/// How high the figure's lowest point lies.
float Poses::Lowest(const Posture& posture) const
{
    float lowest = 1e9f;
    for (const Touch& touch : bones.touches)
        lowest =
            std::min(lowest, Vec3TransformByMatrix(touch.at, posture[size_t(touch.bone)]).y - touch.radius);
    return lowest;
}

Posture Poses::Place(const Mix& mix) const
{
    Posture posture(bones.Count());
    const Vector3 hips = Blend(mix, [](const Pose& pose) { return pose.hips; });
    const Vector3 back = Blend(mix, [](const Pose& pose) { return pose.back; });
    const float roll = Blend(mix, [](const Pose&pose) { return pose.roll; }),
                flip = Blend(mix, [](const Pose&pose) { return pose.flip; });
    const Matrix3 turn =
        Turn(0, roll * 360, 0) * Turn(flip * 360, 0, 0) *
        BlendRotation(mix, [](const Pose& pose) { return Turn(0, pose.spin, 0) * Turn(pose.hipsTurn); });
    posture[0] = {turn, hips - bones[0].joint * turn};

    static constexpr std::pair<const char*, float> spine[] = {
        {"waist", 0.4f}, {"ribs", 0.35f}, {"chest", 0.25f}};
    for (const auto& [name, share] : spine)
    {
        const int bone = bones.Find(name);
        Attach(posture, bone, Turn(back * share) * posture[size_t(bones[size_t(bone)].parent)].rotation);
    }
    const Transform chest = posture[size_t(bones.Find("chest"))];
    const Matrix3 head = HoldHead(mix, chest).rotation;
    Attach(posture, bones.Find("neck"), PartOf(head * Transpose(chest.rotation), 0.45f) * chest.rotation);
    Attach(posture, bones.Find("head"), head);
    for (const int side : {0, 1})
    {
        PlaceArm(mix, side, posture);
        PlaceLeg(mix, side, posture);
    }
    if (const int held = bones.Find("held"); held >= 0)
        Attach(posture, held, {});
    if (const float lying = Blend(mix, [](const Pose& pose) { return pose.lying; }); lying > 0)
    {
        const float over = Blend(mix, [](const Pose& pose) { return pose.over; });
        const float drop = (Lowest(posture) - std::max(over, 0.0f)) * std::min(lying, 1.0f);
        for (Transform& bone : posture)
            bone.translation.y -= drop;
    }
    return posture;
}
