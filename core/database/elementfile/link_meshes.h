#pragma once

// While one lives, small meshes that this thread reads from files wait until there are many, and are linked side by side.
// They have their vertices and polygons, but no edges, fans and normals yet. Whoever needs or disposes of one before calls
// now().
class vn_LinkMeshesTogether
{
  public:
    vn_LinkMeshesTogether();
    ~vn_LinkMeshesTogether();
    vn_LinkMeshesTogether(const vn_LinkMeshesTogether &) = delete;
    vn_LinkMeshesTogether &operator=(const vn_LinkMeshesTogether &) = delete;

    static void now();

  private:
    const bool isOutermost;
};
