#pragma once
// The tests from which the pair table is made: shapes against shapes. Each makes the contacts that it finds
// and returns how many.

class cCollSkinConvex;
class cCollSkinMesh;
class cCollSkinSphere;
struct Contact;
struct MeshTriangle;
struct Sphere;
struct SphereHit;

int CollideSpheres(const cCollSkinSphere& a, const cCollSkinSphere& b);
int CollideSpheresWithMesh(const cCollSkinSphere& spheres, const cCollSkinMesh& mesh);
int CollideSpheresWithConvex(const cCollSkinSphere& spheres, const cCollSkinConvex& convex);

/// The contact of one sphere of a skin with one triangle, not linked yet; null when there is no room for
/// more.
Contact* MakeGroundContact(const cCollSkinSphere& skin, const Sphere& sphere, const MeshTriangle& triangle,
                           const SphereHit& hit);
