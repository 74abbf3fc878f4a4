// The default parameters that a shader of the user can take over from the tracer, by kind of shader.

#include "core/matter/scene_text.h"

// Indexed by VN_miDefParmType. These are texts and not tables, since the tracer reads them as they are.
static const char *const declarations[] = {

    // VN_MIPARM_MATERIAL
    R"(	struct "vn_default"  {
	   integer         "mode",
	   color           "ambient",
	   color           "diffuse",
	   color           "specular",
	   color           "ambience",
	   scalar          "shiny",
	   scalar          "transp",
	   scalar          "reflect",
	   scalar          "ior",
	   array struct    "texture" {
	      color texture   "map",
	      integer         "space",
	      integer         "mask",
	      integer         "comp",
	      integer         "method",
	      scalar          "blend",
	      scalar          "ambient",
	      scalar          "diffuse",
	      scalar          "specular",
	      scalar          "transp",
	      scalar          "reflect",
	      scalar          "bump",
	      scalar          "u_unit",
	      scalar          "v_unit",
	      scalar          "u_wrap",
	      scalar          "v_wrap",
	      boolean         "blackwhite"
	   },
	   array light     "lights",
	   boolean         "sblur",
	   scalar          "sblurdecay",
	   boolean         "notrace"
	})",

    // VN_MIPARM_LIGHT
    R"(	struct "vn_default"  {
	   color           "color",
	   vector          "direction",
	   boolean         "shadow",
	   scalar          "factor",
	   boolean         "atten",
	   scalar          "start",
	   scalar          "stop",
	   scalar          "cone",
	   scalar          "spread"
	})",

    // VN_MIPARM_LENS
    R"(	struct "vn_default"  {
	   scalar          "plane",
	   scalar          "radius"
	})",

    // VN_MIPARM_VOLUME
    R"(	struct "vn_default"  {
	   scalar          "start",
	   scalar          "stop",
	   scalar          "rate",
	   color           "transmit",
	   boolean         "lightrays"
	})",

    // VN_MIPARM_TEXTURE_LIST
    R"(	struct "vn_default"  {
	   array struct    "texture" {
	      color texture   "map",
	      integer         "mask",
	      scalar          "blend"
	   }
	})",

    // VN_MIPARM_TEXTURE2D
    R"(	struct "vn_default"  {
	   color texture   "texture",
	   integer         "repu",
	   integer         "repv",
	   boolean         "altu",
	   boolean         "altv",
	   boolean         "swap",
	   scalar          "minu",
	   scalar          "maxu",
	   scalar          "minv",
	   scalar          "maxv",
	   transform       "transform",
	   boolean         "u_torus",
	   boolean         "v_torus",
	   integer         "method"
	})",

    // VN_MIPARM_TEXTURE3D
    R"(	struct "vn_default"  {
	   integer         "seq",
	   integer         "type",
	   scalar          "spacing",
	   scalar          "angle",
	   scalar          "strength",
	   scalar          "power",
	   integer         "iteration",
	   scalar          "weight1",
	   scalar          "weight2",
	   scalar          "weight3",
	   color           "color0",
	   color           "color1",
	   color           "color2",
	   color           "color3",
	   color           "color4",
	   transform       "transform"
	})",

    // VN_MIPARM_DISPLACEMENT_LIST
    R"(	struct "vn_default"  {
	   array struct    "texture" {
	      color texture   "map",
	      integer         "space",
	      integer         "comp",
	      scalar          "displace"
	   },
	})",
};

// Picks the text by position, so the order of the entries must follow the enum: VN_MIPARM_LENS is
// 2 and gives the third entry, with "plane" and "radius". An enum value inserted in the middle
// without its text would make the later kinds print their neighbour's parameters. The raw strings
// go out as they stand, tabs and line breaks included, so reindenting them changes the scene. Each
// text ends at its closing brace, and the caller has to finish the line. Like the other writers,
// this one throws vn_TranslationEnd when the pipe fails or the run is stopped during a flush.
void VN_mentalPrintDefaultDeclare(VN_miDefParmType kind)
{
    // The enum is a signed 32-bit integer underneath and can hold numbers outside its names, so
    // both ends are checked before the array is read: -1 and 8 write nothing and give no message.
    // The upper bound names the last kind, so a kind added after it needs a new bound here as well
    // as a new text. The text goes through vn_mrpipeWrite and not VN_mrpipeFPRINTF, so a percent
    // sign in a declaration would have no special meaning.
    if (kind >= VN_MIPARM_MATERIAL && kind <= VN_MIPARM_DISPLACEMENT_LIST)
        vn_mrpipeWrite(declarations[kind]);
}
