#pragma once
// Shapes against shapes: the tests from which the pair table is made. Each makes the contacts that it finds
// and returns how many.

class CollSkinGPRider;
class cCollSkinConvex;
class cCollSkinMesh;
class cCollSkinSphere;
struct Contact;
struct MeshTriangle;
struct Sphere;
struct SphereHit;

int CollideSpheres(const cCollSkinSphere& a, const cCollSkinSphere& b);
int CollideSpheresWithMesh(const cCollSkinSphere& skin, const cCollSkinMesh& mesh);
int CollideSpheresWithConvex(const cCollSkinSphere& skin, const cCollSkinConvex& convex);
/// The rider keeps what it finds; the world gets no contacts.
int CollideRiderWithTrack(CollSkinGPRider& rider, const cCollSkinMesh& track);

/// The contact of one sphere of a skin with one triangle, ready to be linked; null when there is no room.
Contact* MakeGroundContact(const cCollSkinSphere& skin, const Sphere& sphere, const MeshTriangle& triangle,
                           const SphereHit& hit);
