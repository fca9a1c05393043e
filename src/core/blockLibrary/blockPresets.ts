import { isObject, readList, readObject } from '#lib/read.ts'
import { blockCatalogue } from './blockCatalogue.ts'
import type { BlockConfig } from './blockConfig.ts'

export interface BlockPreset {
  id: string
  name: string
  description: string
  icon: string
  /** An ISO time. */
  createdAt: string
  isBuiltIn: boolean
  config: Partial<BlockConfig>
}

const builtIn = (
  id: string,
  name: string,
  description: string,
  icon: string,
  enabled?: string,
): BlockPreset => ({
  id,
  name,
  description,
  icon,
  createdAt: '2026-01-01T00:00:00.000Z',
  isBuiltIn: true,
  config: enabled ? { blocks: withOnly(enabled.split(' ')) } : {},
})

const withOnly = (ids: readonly string[]): BlockConfig['blocks'] =>
  Object.fromEntries(
    Object.entries(blockCatalogue).map(([id, block]) => [
      id,
      { ...block, options: {}, enabled: ids.includes(id) },
    ]),
  )

const text = 'paragraph heading1 heading2 heading3'

export const builtInBlockPresets: readonly BlockPreset[] = [
  builtIn('minimal', 'Minimal', 'Only basic text and headings enabled', 'Minus', text),
  builtIn(
    'writer',
    'Writer',
    'Text, lists, quotes, callouts (writing-focused)',
    'PenLine',
    `${text} bulletList orderedList taskList blockquote callout toggle horizontalRule`,
  ),
  builtIn(
    'developer',
    'Developer',
    'Code blocks, tables, equations prominent',
    'Code',
    `${text} codeBlock table equation bulletList orderedList callout horizontalRule toggle`,
  ),
  builtIn('full', 'Full', 'All blocks enabled (default)', 'LayoutGrid'),
  builtIn(
    'presentation',
    'Presentation',
    'Columns, images, headings for slides',
    'Presentation',
    `${text} columns image video callout horizontalRule bulletList orderedList`,
  ),
]

/** The user's own presets, as far as they can be read. */
export const readPresets = (stored: unknown): BlockPreset[] =>
  readList(stored).filter(
    (preset): preset is BlockPreset & Record<string, unknown> =>
      isObject(preset) && typeof preset.id === 'string' && typeof preset.name === 'string',
  )

/** Offers what the preset does. Sections, shortcuts and favorites stay the user's. */
export function withPreset(config: BlockConfig, preset: BlockPreset): BlockConfig {
  const chosen = preset.config.blocks && readObject(preset.config.blocks)
  const isEnabled = (id: string) => {
    if (!chosen) return true
    const block = chosen[id]
    // One that came after the preset was saved stays as it is.
    return isObject(block) ? block.enabled === true : config.blocks[id]!.enabled
  }
  return {
    ...config,
    blocks: Object.fromEntries(
      Object.entries(config.blocks).map(([id, block]) => [
        id,
        { ...block, enabled: isEnabled(id) },
      ]),
    ),
  }
}
