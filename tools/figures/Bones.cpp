#include "Bones.h"

#include "render/MeshFile.h"

std::string MirrorName(std::string name)
{
    if (name.ends_with(".l"))
        name.back() = 'r';
    else if (name.ends_with(".r"))
        name.back() = 'l';
    return name;
}

Matrix3 Mirror(const Matrix3& m)
{
    return {{{m.row[0].x, -m.row[0].y, -m.row[0].z},
             {-m.row[1].x, m.row[1].y, m.row[1].z},
             {-m.row[2].x, m.row[2].y, m.row[2].z}}};
}

Matrix3 Turn(float x, float y, float z)
{
    return RotationFromAxisAngle({1, 0, 0}, x * degree) * RotationFromAxisAngle({0, 1, 0}, y * degree) *
           RotationFromAxisAngle({0, 0, 1}, z * degree);
}

Matrix3 PartOf(const Matrix3& rotation, float share)
{
    Quaternion q = MatrixToQuaternion(rotation);
    if (q.w < 0)
        q = {-q.x, -q.y, -q.z, -q.w};
    const float sine = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z);
    if (sine < 1e-6f)
        return {};
    const float angle = 2 * std::atan2(sine, q.w) * share;
    return RotationFromAxisAngle(Vector3{q.x, q.y, q.z} * (1 / sine), angle);
}

int Bones::Find(const std::string& name) const
{
    for (size_t i = 0; i < bones.size(); ++i)
        if (bones[i].name == name)
            return int(i);
    return -1;
}

int Bones::Find(const std::string& name, const SourceLines& lines) const
{
    const int bone = Find(name);
    if (bone < 0)
        lines.Fail("there is no bone \"" + name + "\"");
    return bone;
}

bool Bones::ReadLine(const std::string& word, SourceLines& lines)
{
    if (word == "sewn")
    {
        const std::string name = lines.Word();
        const Matrix3 turn = Turn(lines.Point("an angle"));
        Bone& bone = bones[size_t(Find(name, lines))];
        bone.sewn = turn;
        bones[size_t(bone.mirror)].sewn = &bones[size_t(bone.mirror)] == &bone ? turn : Mirror(turn);
        lines.EndLine();
        return true;
    }
    if (word == "touch")
    {
        const int bone = Find(lines.Word(), lines);
        const Vector3 at = lines.Point("a coordinate");
        touches.push_back({bone, at, lines.Number("a radius")});
        if (at.x != 0)
            touches.push_back({bones[size_t(bone)].mirror, Mirror(at), touches.back().radius});
        lines.EndLine();
        return true;
    }
    if (word != "bone")
        return false;
    const std::string name = lines.Word(), parent = lines.Word();
    const Vector3 joint = lines.Point("a coordinate");
    lines.EndLine();
    for (const bool mirrored : {false, true})
    {
        if (mirrored && MirrorName(name) == name)
            break;
        const std::string parentName = mirrored ? MirrorName(parent) : parent;
        Bone bone{mirrored ? MirrorName(name) : name,
                  parent == "-" ? -1 : Find(parentName, lines),
                  mirrored ? Mirror(joint) : joint,
                  {},
                  int(bones.size())};
        if (mirrored)
        {
            bone.mirror = int(bones.size()) - 1;
            bones.back().mirror = int(bones.size());
        }
        bones.push_back(bone);
    }
    if (bones.size() > size_t(MaxMeshBones))
        lines.Fail("shaders have no room for another bone");
    return true;
}

Posture Bones::Place(const std::vector<Matrix3>& turns, const Vector3& root) const
{
    Posture posture(bones.size());
    for (size_t i = 0; i < bones.size(); ++i)
    {
        const Bone& bone = bones[i];
        const bool isRoot = bone.parent < 0;
        const Transform above = isRoot ? Transform{{}, root - bone.joint} : posture[size_t(bone.parent)];
        const Matrix3 rotation = turns[i] * above.rotation;
        posture[i] = {rotation, Vec3TransformByMatrix(bone.joint, above) - bone.joint * rotation};
    }
    return posture;
}

Posture Bones::Sewn() const
{
    std::vector<Matrix3> turns;
    for (const Bone& bone : bones)
        turns.push_back(bone.sewn);
    return Place(turns, bones[0].joint);
}
