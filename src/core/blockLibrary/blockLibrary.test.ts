import { expect, it } from 'vitest'
import { defaultBlockConfig, getEnabledBlocks, mergeBlockConfig } from './blockConfig.ts'
import { builtInBlockPresets, withPreset } from './blockPresets.ts'
import { shortcutFromKeyEvent } from './blockShortcuts.ts'

const preset = (id: string) => builtInBlockPresets.find((each) => each.id === id)!

it('makes a whole configuration of what was stored', () => {
  const table = { ...defaultBlockConfig().blocks.table!, enabled: false }
  const merged = mergeBlockConfig({
    blocks: { table, image: null },
    sections: [],
    showDescriptions: false,
    compactMode: null,
  })
  const usual = defaultBlockConfig()
  expect(merged).toEqual({
    ...usual,
    blocks: { ...usual.blocks, table },
    showDescriptions: false,
  })
})

it('offers what a preset names, keeps the user’s shortcuts, and offers all again', () => {
  const config = defaultBlockConfig()
  config.blocks.table!.customShortcut = 'mod+shift+t'
  const minimal = withPreset(config, preset('minimal'))
  expect(getEnabledBlocks(minimal).map(({ id }) => id)).toEqual([
    'paragraph',
    'heading1',
    'heading2',
    'heading3',
  ])
  expect(withPreset(minimal, preset('full'))).toEqual(config)
})

it('puts blocks of a section that is gone last', () => {
  const config = defaultBlockConfig()
  config.blocks.paragraph!.section = 'gone'
  expect(getEnabledBlocks(config).at(-1)?.id).toBe('paragraph')
})

it.each([
  [{ key: 'h', metaKey: true, shiftKey: true }, 'mod+shift+h'],
  [{ key: 'H', shiftKey: true }, 'shift+h'],
  [{ key: ' ', ctrlKey: true }, 'mod+space'],
  [{ key: 'h' }, undefined],
  [{ key: '*', ctrlKey: true }, undefined],
  [{ key: 'Control', ctrlKey: true }, undefined],
])('records %o', (event, shortcut) => {
  const free = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }
  expect(shortcutFromKeyEvent({ ...free, ...event })).toBe(shortcut)
})
