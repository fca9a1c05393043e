import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { blockCatalogue } from './blockCatalogue.ts'
import {
  type BlockConfig,
  type BlockSection,
  type BlockSetting,
  isValidBlockConfig,
  mergeBlockConfig,
  sectionsInOrder,
} from './blockConfig.ts'
import { type BlockPreset, builtInBlockPresets, readPresets, withPreset } from './blockPresets.ts'

const keepCopy = (key: string) => (error: unknown, stored: string | null) => {
  console.error('Failed to load the block library:', error)
  // The next change writes over it, and somebody may still be able to mend it.
  if (stored) localStorage.setItem(`${key}-unreadable`, stored)
}
const onSaveFailure = (error: unknown) => console.error('Failed to save the block library:', error)

export const blockConfig = deviceRecord<BlockConfig>({
  key: 'cubera-config',
  read: mergeBlockConfig,
  onLoadFailure: keepCopy('cubera-config'),
  onSaveFailure,
})
const ownPresets = deviceRecord<BlockPreset[]>({
  key: 'cubera-presets',
  read: readPresets,
  onLoadFailure: keepCopy('cubera-presets'),
  onSaveFailure,
})

const { get } = blockConfig
const change = (changed: Partial<BlockConfig>) => {
  const next = { ...get(), ...changed }
  if (isValidBlockConfig(next)) blockConfig.set(next)
}

function changeBlocks(ids: readonly string[], edit: (block: BlockSetting) => BlockSetting) {
  const { blocks } = get()
  const changed = ids.flatMap((id) => (blocks[id] ? [[id, edit(blocks[id])] as const] : []))
  change({ blocks: { ...blocks, ...Object.fromEntries(changed) } })
}

/** Behind the last block of a section, in the order given. */
function moveBlocks(ids: readonly string[], section: string) {
  const last = Object.values(get().blocks)
    .filter((block) => block.section === section && !ids.includes(block.id))
    .reduce((highest, { order }) => Math.max(highest, order), -1)
  changeBlocks(ids, (block) => ({ ...block, section, order: last + 1 + ids.indexOf(block.id) }))
}

const operations = {
  setBlocksEnabled: (ids: readonly string[], enabled: boolean) =>
    changeBlocks(ids, (block) => ({ ...block, enabled })),
  setSectionEnabled(sectionId: string, enabled: boolean) {
    const ids = Object.values(get().blocks).filter(({ section }) => section === sectionId)
    operations.setBlocksEnabled(
      ids.map(({ id }) => id),
      enabled,
    )
  },
  moveBlocks,
  /** Back to the catalogue; a block that it doesn't know has nothing to go back to. */
  resetBlocks: (ids: readonly string[]) =>
    changeBlocks(ids, (block) => structuredClone(blockCatalogue[block.id]) ?? block),
  setCustomShortcut: (id: string, shortcut: string | undefined) =>
    changeBlocks([id], ({ customShortcut: _, ...block }) =>
      shortcut ? { ...block, customShortcut: shortcut } : block,
    ),
  setBlockOptions: (id: string, options: BlockSetting['options']) =>
    changeBlocks([id], (block) => ({ ...block, options })),

  /** Says whether there was room for another favorite. */
  pinBlock(id: string): boolean {
    const { pinnedBlocks, maxPinnedBlocks } = get()
    if (pinnedBlocks.includes(id)) return true
    if (pinnedBlocks.length >= maxPinnedBlocks) return false
    change({ pinnedBlocks: [...pinnedBlocks, id] })
    return true
  },
  unpinBlock: (id: string) =>
    change({ pinnedBlocks: get().pinnedBlocks.filter((pinned) => pinned !== id) }),
  reorderPinned: (pinnedBlocks: string[]) => change({ pinnedBlocks }),

  addSection(fields: Omit<BlockSection, 'id' | 'order' | 'isCustom'>): string {
    const { sections } = get()
    const id = `section-${crypto.randomUUID()}`
    const order = Math.max(-1, ...sections.map((section) => section.order)) + 1
    change({ sections: [...sections, { ...fields, id, order, isCustom: true }] })
    return id
  },
  updateSection: (id: string, fields: Partial<BlockSection>) =>
    change({
      sections: get().sections.map((section) =>
        section.id === id ? { ...section, ...fields } : section,
      ),
    }),
  /** Its blocks go back to where the catalogue has them. */
  deleteSection(id: string) {
    const { blocks, sections } = get()
    if (!sections.find((section) => section.id === id)?.isCustom) return
    const left = sections.filter((section) => section.id !== id)
    for (const block of Object.values(blocks).filter(({ section }) => section === id)) {
      const home = left.find((section) => section.id === blockCatalogue[block.id]?.section)
      moveBlocks([block.id], (home ?? left[0]!).id)
    }
    change({ sections: left })
  },
  reorderSections: (sections: readonly BlockSection[]) =>
    change({ sections: sections.map((section, order) => ({ ...section, order })) }),
  changeDisplay: (
    display: Partial<
      Pick<BlockConfig, 'showDescriptions' | 'showKeyboardShortcuts' | 'compactMode'>
    >,
  ) => change(display),

  applyPreset(id: string) {
    const preset = [...builtInBlockPresets, ...ownPresets.get()].find((each) => each.id === id)
    if (preset) blockConfig.set(withPreset(get(), preset))
  },
  savePreset: (name: string, description: string, icon: string) =>
    ownPresets.set([
      ...ownPresets.get(),
      {
        id: `preset-${crypto.randomUUID()}`,
        name: name.trim(),
        description: description.trim(),
        icon,
        createdAt: new Date().toISOString(),
        isBuiltIn: false,
        config: get(),
      },
    ]),
  deletePreset: (id: string) => ownPresets.set(ownPresets.get().filter((each) => each.id !== id)),
}

/** Notes that a block was put into a text. */
export function countBlockUse(id: string): void {
  const { blocks, analytics } = get()
  if (!blocks[id]) return
  const { blockUsage, lastUsed } = analytics
  change({
    analytics: {
      blockUsage: { ...blockUsage, [id]: (blockUsage[id] ?? 0) + 1 },
      lastUsed: { ...lastUsed, [id]: new Date().toISOString() },
    },
  })
}

/** Which blocks this person's editors offer, and everything that changes it. */
export function useBlockConfig() {
  const config = useDeviceRecord(blockConfig)
  const presets = [...builtInBlockPresets, ...useDeviceRecord(ownPresets)]
  return { config, sections: sectionsInOrder(config), presets, ...operations }
}
