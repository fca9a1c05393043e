/** Looks that are put on with one press. */
export interface StylePreset {
  /**
   * Differs for each preset in the list, whatever its name or colours.
   */
  id: string
  name: string
  /**
   * A missing fontColor means that the preset says nothing about the colour of text; the other
   * four values are part of every preset.
   */
  style: { fill: string; stroke: string; strokeWidth: number; opacity: number; fontColor?: string }
}

/**
 * Turns a row of values into the nested style. Without a font colour the key is left out
 * altogether instead of being set to undefined, so p1 has four style keys and p4 has five. As the
 * arguments go by position, a preset with a font colour has to state its opacity too, even where
 * that is 1.
 */
const preset = (
  id: string,
  name: string,
  fill: string,
  stroke: string,
  strokeWidth: number,
  opacity = 1,
  fontColor?: string,
): StylePreset => ({
  id,
  name,
  style: { fill, stroke, strokeWidth, opacity, ...(fontColor && { fontColor }) },
})

/**
 * Where a font colour is given, it is a light one over a darker fill, as in p4. The outline preset
 * p2 states "transparent" as its fill, so it carries a value for the fill as the others do.
 */
export const stylePresets: readonly StylePreset[] = [
  preset('p1', 'Solid Blue', '#3b82f6', '#2563eb', 2),
  preset('p2', 'Red Outline', 'transparent', '#ef4444', 3),
  preset('p3', 'Soft Green', '#bbf7d0', '#22c55e', 1, 0.9),
  preset('p4', 'Dark Card', '#1e293b', '#334155', 1, 1, '#f8fafc'),
  preset('p5', 'Glass', '#ffffff', '#e2e8f0', 1, 0.5),
  preset('p6', 'Warning', '#fef3c7', '#f59e0b', 2),
  preset('p7', 'Purple Glow', '#c084fc', '#7c3aed', 2, 0.85),
  preset('p8', 'Minimal', '#ffffff', '#d1d5db', 1),
  preset('p9', 'Ocean', '#0ea5e9', '#0284c7', 2),
  preset('p10', 'Sunset', '#fb923c', '#ea580c', 2),
  preset('p11', 'Coral', '#fb7185', '#e11d48', 2, 0.9),
  preset('p12', 'Teal Mint', '#5eead4', '#14b8a6', 1),
  preset('p13', 'Lavender', '#d8b4fe', '#a855f7', 1, 0.9),
  preset('p14', 'Charcoal', '#374151', '#1f2937', 2, 1, '#f9fafb'),
  preset('p15', 'Rose Gold', '#fecdd3', '#f43f5e', 1, 0.85),
  preset('p16', 'Forest', '#166534', '#14532d', 2, 1, '#dcfce7'),
  preset('p17', 'Slate', '#64748b', '#475569', 1, 1, '#f1f5f9'),
  preset('p18', 'Amber', '#fbbf24', '#d97706', 2),
  preset('p19', 'Indigo', '#6366f1', '#4338ca', 2, 1, '#e0e7ff'),
  preset('p20', 'Cream', '#fefce8', '#facc15', 1),
  preset('p21', 'Neon Green', '#4ade80', '#16a34a', 2, 0.9),
  preset('p22', 'Burgundy', '#881337', '#4c0519', 2, 1, '#ffe4e6'),
  preset('p23', 'Sky Blue', '#bae6fd', '#38bdf8', 1),
]
