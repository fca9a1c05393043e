import { type Node, parseTree } from 'jsonc-parser'
import {
  type Edit,
  type FoundText,
  finished,
  type ParsedFile,
  segmentKey,
  withEdits,
} from './sourceFile.ts'

/** Texts of a program by their keys: {"home": {"title": "Hello"}} has "home.title". */
export function parseJsonI18n(text: string, name: string): ParsedFile {
  const bare = text.replace(/^\uFEFF/, '')
  try {
    JSON.parse(bare)
  } catch (cause) {
    throw new Error('Invalid JSON file', { cause })
  }
  const shift = text.length - bare.length
  const texts: FoundText[] = []
  const places: { from: number; to: number }[] = []
  const walk = (node: Node, path: readonly string[]) => {
    if (node.type === 'string' && String(node.value).trim()) {
      texts.push({ source_text: node.value, tags: [path.join('.')] })
      places.push({ from: node.offset + shift, to: node.offset + node.length + shift })
    } else if (node.type === 'array') {
      for (const [i, child] of (node.children ?? []).entries()) walk(child, [...path, String(i)])
    } else if (node.type === 'object') {
      for (const { children: [key, value] = [] } of node.children ?? []) {
        if (key && value) walk(value, [...path, key.value])
      }
    }
  }
  const root = parseTree(bare)
  if (root) walk(root, [])
  return {
    segments: finished(texts),
    metadata: { original_name: name, key_count: texts.length, format: 'json-i18n' },
    file_type: 'text',
    write: (translations) =>
      withEdits(
        text,
        places.flatMap(({ from, to }, i): Edit[] => {
          const translated = translations.get(segmentKey(i + 1))?.text
          return translated && translated !== texts[i]!.source_text
            ? [{ from, to, text: JSON.stringify(translated) }]
            : []
        }),
      ),
  }
}
