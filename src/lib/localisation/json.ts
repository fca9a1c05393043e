/*
 * Turns the strings of a JSON file into numbered texts and puts translations back by editing the
 * original text, so that its layout stays. One walk over the syntax tree fills two lists in step:
 * the texts, and the places where they stand. Writing depends on that shared order, as the text at
 * index i is looked up under number i + 1. The language that the file names is found once,
 * reported on reading and replaced on writing.
 */
import { findNodeAtLocation, getNodeValue, type Node, parseTree } from 'jsonc-parser'
import { blanksBefore, withLinesOf } from './blanks.ts'
import { languageCode, namesLanguage } from './languages.ts'
import { formsBeside, furtherTexts } from './plurals.ts'
import {
  type Edit,
  type FoundText,
  finished,
  type ParsedFile,
  segmentKey,
  withEdits,
} from './sourceFile.ts'

/**
 * Texts of a program by their keys: {"home": {"title": "Hello"}} has "home.title". The files of Flutter also tell of
 * their texts: {"@@locale": "en", "title": "Open", "@title": {"description": "A command"}}.
 */
export function parseJsonI18n(text: string, name: string): ParsedFile {
  const bare = text.replace(/^\uFEFF/, '')
  try {
    // The parser of the tree tolerates faults and comments, so this strict one comes first to
    // reject them; its result isn't needed.
    JSON.parse(bare)
  } catch (cause) {
    throw new Error('Invalid JSON file', { cause })
  }
  // Offsets in the tree count from the text without its mark, while edits apply to the text with
  // it: this is 1 or 0.
  const shift = text.length - bare.length
  const texts: FoundText[] = []
  const places: { from: number; to: number; property?: Node }[] = []
  const root = parseTree(bare)
  const tellsOfTexts = /\.arb$/i.test(name)
  const placeOf = (node: Node) => ({
    from: node.offset + shift,
    to: node.offset + node.length + shift,
  })
  const toldOf = (key: string): unknown => {
    const found = root && tellsOfTexts && findNodeAtLocation(root, [`@${key}`, 'description'])
    return found && getNodeValue(found)
  }
  const walk = (node: Node, path: readonly string[], forms?: string[]) => {
    if (node.type === 'string' && String(node.value).trim()) {
      const key = path.join('.')
      const told = toldOf(key)
      texts.push({
        source_text: node.value,
        tags: [key],
        ...(typeof told === 'string' && told && { context_after: told }),
        ...(forms && { forms }),
      })
      places.push({ ...placeOf(node), property: node.parent })
    } else if (node.type === 'array') {
      for (const [i, child] of (node.children ?? []).entries()) walk(child, [...path, String(i)])
    } else if (node.type === 'object') {
      // Beside "file_one", the key "file_other" gets the forms "one" and "other"; "file_one"
      // itself gets none.
      const keys = new Set(node.children?.map(({ children }) => String(children?.[0]?.value)))
      for (const { children: [key, value] = [] } of node.children ?? []) {
        if (key && value && !(tellsOfTexts && key.value.startsWith('@'))) {
          walk(value, [...path, key.value], formsBeside(key.value, keys))
        }
      }
    }
  }
  if (root) walk(root, [])
  const language = root && languageIn(root, tellsOfTexts)
  return {
    segments: finished(texts),
    metadata: { original_name: name, key_count: texts.length, format: 'json-i18n' },
    file_type: 'text',
    source_language: language && languageCode(language.value),
    write(translations, target) {
      const edits = places.flatMap(({ from, to, property }, i): Edit[] => {
        const textOf = (form?: number) => translations.get(segmentKey(i + 1, form))?.text
        const translated = withLinesOf(texts[i]!.source_text, textOf() ?? '')
        const key = property?.children?.[0]
        // In Russian, a text with "one" and "other" lacks "few" and "many", which are looked up as
        // its forms 1 and 2.
        const further = furtherTexts(key?.value ?? '', texts[i]!.forms, target, textOf)
        const start = (property?.offset ?? 0) + shift
        const before = further.length > 0 ? blanksBefore(text, start) : ''
        // New forms go in front of the "other" property, so each can end in a comma. They copy
        // what stands between its key and its value, such as ": ".
        const between = key && text.slice(key.offset + key.length + shift, from)
        return [
          ...further.map((each) => ({
            from: start,
            to: start,
            text: `${JSON.stringify(each.key)}${between}${JSON.stringify(each.text)},${before}`,
          })),
          ...(translated && translated !== texts[i]!.source_text
            ? [{ from, to, text: JSON.stringify(translated) }]
            : []),
        ]
      })
      // Short codes are compared, so "en-GB" stays as it is when the target is "en".
      if (language && languageCode(language.value) !== languageCode(target)) {
        edits.push({ ...placeOf(language), text: JSON.stringify(target) })
      }
      return withEdits(text, edits)
    },
  }
}

/** Where a file names its language: as the one key above all others, or as a value of its own. */
function languageIn(root: Node, tellsOfTexts: boolean): Node | undefined {
  if (root.type !== 'object') return undefined
  if (tellsOfTexts) {
    const found = findNodeAtLocation(root, ['@@locale'])
    return found?.type === 'string' ? found : undefined
  }
  const [first, ...others] = root.children ?? []
  const [key, value] = first?.children ?? []
  // {"en": {"title": "Open"}} names English, and its text still has the key "en.title". With "de"
  // beside "en", or a string as the value, no language is found.
  return key && value?.type === 'object' && !others.length && namesLanguage(key.value)
    ? key
    : undefined
}
