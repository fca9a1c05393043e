import { isObject, readList, readObject } from '#lib/read.ts'
import { blockCatalogue } from './blockCatalogue.ts'

export interface BlockSetting {
  id: string
  label: string
  /** The id of its section. */
  section: string
  order: number
  enabled: boolean
  /** The name of a line icon. */
  icon: string
  shortcut?: string
  /** The user's own, which goes before the usual one. */
  customShortcut?: string
  options: { words?: string }
}

export interface BlockSection {
  id: string
  label: string
  icon: string
  order: number
  description?: string
  /** Shown instead of the icon. */
  emoji?: string
  color?: string
  borderStyle?: 'none' | 'solid' | 'dashed'
  gradient?: boolean
  collapsed?: boolean
  /** Made by the user, who alone can delete it. */
  isCustom?: boolean
}

export interface BlockConfig {
  blocks: Record<string, BlockSetting>
  sections: BlockSection[]
  showDescriptions: boolean
  showKeyboardShortcuts: boolean
  compactMode: boolean
  /** The favorites, in the user's order. */
  pinnedBlocks: string[]
  maxPinnedBlocks: number
  analytics: {
    blockUsage: Record<string, number>
    /** ISO times. */
    lastUsed: Record<string, string>
  }
}

export const defaultBlockSections: readonly BlockSection[] = [
  { id: 'basic', label: 'Basic', icon: 'Type', order: 0 },
  { id: 'lists', label: 'Lists', icon: 'List', order: 1 },
  { id: 'advanced', label: 'Advanced', icon: 'Layers', order: 2 },
  { id: 'media', label: 'Media', icon: 'Image', order: 3 },
  { id: 'embed', label: 'Embed', icon: 'Link', order: 4 },
  { id: 'other', label: 'Other', icon: 'MoreHorizontal', order: 5 },
]

export const defaultBlockConfig = (): BlockConfig => ({
  blocks: structuredClone(blockCatalogue),
  sections: structuredClone([...defaultBlockSections]),
  showDescriptions: true,
  showKeyboardShortcuts: true,
  compactMode: false,
  pinnedBlocks: [],
  maxPinnedBlocks: 5,
  analytics: { blockUsage: {}, lastUsed: {} },
})

/** A whole configuration of what was stored, which may lack parts or blocks that came later. */
export function mergeBlockConfig(stored: unknown): BlockConfig {
  const usual = defaultBlockConfig()
  const { blocks, sections, ...rest } = readObject(stored)
  const known = Object.entries(readObject(blocks)).filter(([, block]) => isObject(block))
  const others = Object.fromEntries(
    Object.entries(rest).filter(([name, value]) => name in usual && value != null),
  )
  const ownSections = readList(sections).filter(isObject) as unknown as BlockSection[]
  return {
    ...usual,
    ...others,
    blocks: { ...usual.blocks, ...(Object.fromEntries(known) as BlockConfig['blocks']) },
    sections: ownSections.length > 0 ? ownSections : usual.sections,
  }
}

export function isValidBlockConfig(config: unknown): boolean {
  const { blocks, sections } = readObject(config)
  return Object.keys(readObject(blocks)).length > 0 && readList(sections).length > 0
}

export const sectionsInOrder = ({ sections }: Pick<BlockConfig, 'sections'>): BlockSection[] =>
  [...sections].sort((a, b) => a.order - b.order)

/** The blocks that are offered, in the order of the editors' menu. */
export function getEnabledBlocks({
  blocks,
  sections,
}: Pick<BlockConfig, 'blocks' | 'sections'>): BlockSetting[] {
  const orders = new Map(sections.map(({ id, order }) => [id, order]))
  const placeOf = ({ section }: BlockSetting) => orders.get(section) ?? 999
  return Object.values(blocks)
    .filter(({ enabled }) => enabled)
    .sort((a, b) => placeOf(a) - placeOf(b) || a.order - b.order)
}

export const getSectionBlocks = (
  { blocks }: Pick<BlockConfig, 'blocks'>,
  sectionId: string,
): BlockSetting[] =>
  Object.values(blocks)
    .filter(({ section }) => section === sectionId)
    .sort((a, b) => a.order - b.order)

export const getSectionLabel = (sections: readonly BlockSection[], id: string): string =>
  sections.find((section) => section.id === id)?.label ?? id

export interface BlockItem {
  id: string
  label: string
  icon: string
  shortcut?: string
  /** The heading that it stands under. */
  group?: string
}

/** What the editors' menu shows: the favorites, and then every section's blocks. */
export function getBlockItems(config: BlockConfig): BlockItem[] {
  const { pinnedBlocks, sections } = config
  const enabled = getEnabledBlocks(config)
  const pinned = pinnedBlocks.flatMap((id) => enabled.filter((block) => block.id === id))
  const itemOf = (block: BlockSetting, group: string | undefined): BlockItem => ({
    id: block.id,
    label: block.label,
    icon: block.icon,
    shortcut: block.customShortcut ?? block.shortcut,
    group,
  })
  return [
    ...pinned.map((block) => itemOf(block, 'Favorites')),
    ...enabled
      .filter(({ id }) => !pinnedBlocks.includes(id))
      .map((block) => itemOf(block, sections.find(({ id }) => id === block.section)?.label)),
  ]
}

export function groupBlockItems(config: BlockConfig): Record<string, BlockItem[]> {
  const groups: Record<string, BlockItem[]> = {}
  for (const item of getBlockItems(config)) {
    const name = item.group ?? 'General'
    groups[name] = [...(groups[name] ?? []), item]
  }
  return groups
}
