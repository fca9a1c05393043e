/*
 * Builds the ready-made diagrams of the template list once, when the module loads. Some are laid
 * out by the smart art layouts from default items, the others are drawn piece by piece with fixed
 * coordinates. Both sorts may keep token names for colours, which need resolveThemeTokens before
 * they are real colours. The map at the end ties template ids to the kind that can lay them out
 * again from data, so an id changed in one place must be changed in the other.
 */
import type { NewElement } from './slide.ts'
import {
  type Diagram,
  defaultSmartArtItems,
  layOutSmartArt,
  type SmartArtKind,
  artShape as shape,
  artText as text,
} from './smartArt.ts'

export interface SmartArtTemplate extends Diagram {
  id: string
  name: string
  category: string
}

const ofKind = (
  id: string,
  name: string,
  category: string,
  type: SmartArtKind,
  labels?: readonly string[],
): SmartArtTemplate => {
  // Defaults step in only when no labels are given at all. An empty list of labels counts as given
  // and makes a diagram without elements.
  const items = labels?.map((label) => ({ label })) ?? defaultSmartArtItems(type)
  return { id, name, category, ...layOutSmartArt({ type, items }) }
}

/**
 * The size is taken as given and not measured, so it has to be kept in step with the elements. The
 * numbered list, for one, ends at 150 * 2 + 130 = 430.
 */
const drawn = (
  id: string,
  name: string,
  category: string,
  width: number,
  height: number,
  elements: readonly NewElement[],
): SmartArtTemplate => ({ id, name, category, width, height, elements })

/**
 * Works on a copy and replaces the opacity of 1 that artShape sets.
 */
const see = (element: NewElement, opacity: number): NewElement => ({
  ...element,
  style: { ...element.style, opacity },
})
/** On each of them white letters can be read. */
const tones = ['$primary', '$primaryDark', '$mutedDark', '$secondary'] as const

/**
 * Templates that take their colours from tones can have four labels at most, one for each tone.
 * Chevrons are 305 wide but 285 apart, so neighbours overlap by 20 and the row ends at 285 * 3 +
 * 305 = 1160. Each stair starts 110 higher than the one before and is 110 taller, which keeps all
 * their feet at 480.
 */
export const smartArtTemplates: readonly SmartArtTemplate[] = [
  ofKind('list-boxes', 'Boxes', 'Lists', 'list'),
  drawn('list-numbered', 'Numbered', 'Lists', 760, 430, [
    ...['First', 'Second', 'Third'].flatMap((label, i) => [
      shape([0, 150 * i, 130, 130], tones[i]!, undefined, 'circle'),
      text([15, 150 * i + 38, 100, 56], `${i + 1}`, 42),
      see(shape([160, 150 * i + 10, 600, 110], tones[i]!, 12), 0.14),
      text([190, 150 * i + 42, 540, 48], label, 28, '$text'),
    ]),
  ]),
  ofKind('process-steps', 'Steps', 'Processes', 'process'),
  drawn('process-chevrons', 'Chevrons', 'Processes', 1160, 170, [
    ...['Learn', 'Plan', 'Build', 'Share'].flatMap((label, i) => [
      shape([285 * i, 0, 305, 170], tones[i]!, undefined, i ? 'chevron' : 'pentagon-arrow'),
      text([285 * i + (i ? 80 : 30), 62, 160, 46], label, 26),
    ]),
  ]),
  drawn('process-stairs', 'Stairs', 'Processes', 920, 480, [
    ...['Start', 'Grow', 'Scale', 'Lead'].flatMap((label, i) => [
      shape([235 * i, 330 - 110 * i, 215, 150 + 110 * i], tones[i]!, 10),
      text([235 * i + 12, 355 - 110 * i, 191, 46], label, 26),
    ]),
  ]),
  ofKind('timeline-line', 'Timeline', 'Processes', 'timeline'),
  ofKind('funnel-sales', 'Funnel', 'Data', 'funnel'),
  ofKind('cycle-round', 'Cycle', 'Cycles', 'cycle'),
  drawn('target', 'Target', 'Cycles', 560, 560, [
    see(shape([0, 0, 560, 560], '$primary', undefined, 'circle'), 0.25),
    see(shape([95, 95, 370, 370], '$primary', undefined, 'circle'), 0.55),
    shape([185, 185, 190, 190], '$primary', undefined, 'circle'),
    text([195, 255, 170, 50], 'Core', 28),
    text([180, 120, 200, 40], 'Near', 22, '$text'),
    text([180, 30, 200, 40], 'Around', 22, '$text'),
  ]),
  ofKind('hierarchy-tree', 'Organisation', 'Hierarchies', 'hierarchy'),
  drawn('pyramid-levels', 'Pyramid', 'Hierarchies', 720, 520, [
    shape([260, 0, 200, 150], '$mutedDark', undefined, 'triangle'),
    shape([170, 165, 380, 165], '$primary', undefined, 'trapezoid'),
    shape([60, 345, 600, 175], '$primaryDark', undefined, 'trapezoid'),
    text([300, 84, 120, 40], 'Why', 24),
    text([260, 222, 200, 46], 'How', 28),
    text([220, 408, 280, 50], 'What', 32),
  ]),
  ofKind('matrix-effort', 'Matrix', 'Relations', 'matrix'),
  drawn('swot', 'SWOT', 'Relations', 900, 560, [
    ...['Strengths', 'Weaknesses', 'Opportunities', 'Threats'].flatMap((label, i) => {
      // Two columns and two rows with a gap of 20: panels of 440 by 270 are 460 and 290 apart. The
      // third label, i = 2, lands at (0, 290).
      const [x, y] = [460 * (i % 2), 290 * Math.floor(i / 2)]
      const color = ['#047857', '#B45309', '$primary', '#B91C1C'][i]!
      // The pale panel and the full-strength title bar share one colour and one corner radius, so
      // that their top corners coincide.
      return [
        see(shape([x, y, 440, 270], color, 14), 0.16),
        shape([x, y, 440, 64], color, 14),
        text([x + 20, y + 14, 400, 40], label, 26),
        text([x + 30, y + 110, 380, 120], 'What you know', 20, '$text', 'normal'),
      ]
    }),
  ]),
  drawn('venn', 'Overlap', 'Relations', 760, 460, [
    see(shape([0, 0, 460, 460], '$primary', undefined, 'circle'), 0.35),
    see(shape([300, 0, 460, 460], '$accent', undefined, 'circle'), 0.35),
    text([50, 205, 230, 50], 'What we do', 24, '$text'),
    text([480, 205, 230, 50], 'What they need', 24, '$text'),
    text([310, 205, 140, 50], 'Us', 26, '$text'),
  ]),
]

/** Those that can go on from data. */
export const smartArtKindOf: Readonly<Record<string, SmartArtKind>> = {
  'list-boxes': 'list',
  'process-steps': 'process',
  'timeline-line': 'timeline',
  'funnel-sales': 'funnel',
  'cycle-round': 'cycle',
  'hierarchy-tree': 'hierarchy',
  'matrix-effort': 'matrix',
}
