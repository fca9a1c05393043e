/*
 * Takes the texts out of a YAML file and later writes their translations back into the file's own
 * tokens, so that spacing, comments and quotes around them stay as they were. Reading gives two
 * lists in step: the text at an index belongs to the token at the same index. Writing reads the
 * file anew, replaces values first, then adds further forms as copies of entries, and renames the
 * language key last. New words go in without quotes only if they would be read back as the same
 * text.
 */
import {
  Composer,
  CST,
  isAlias,
  isMap,
  isScalar,
  isSeq,
  Lexer,
  type ParsedNode,
  Parser,
  parse,
  type Scalar,
} from 'yaml'
import { withLinesOf } from './blanks.ts'
import { languageCode, namesLanguage } from './languages.ts'
import { type FurtherText, formsBeside, furtherTexts } from './plurals.ts'
import { type FoundText, finished, type ParsedFile, segmentKey } from './sourceFile.ts'

/** Texts of a program by their keys, as many frameworks keep them: often below the name of their language. */
export function parseYamlI18n(text: string, name: string): ParsedFile {
  const { texts, languageKey } = read(text)
  return {
    segments: finished(texts),
    metadata: { original_name: name, key_count: texts.length, format: 'yaml-i18n' },
    file_type: 'text',
    source_language: languageKey && languageCode(languageKey.name),
    write(translations, language) {
      // Its tokens are changed in place, so each writing begins with fresh ones.
      const again = read(text)
      let isChanged = false
      for (const [i, token] of again.places.entries()) {
        const { source_text } = again.texts[i]!
        // Segments count from 1, so the text at index 0 is looked up under 1. One with no
        // translation, or an empty one, keeps its source.
        const translated = withLinesOf(source_text, translations.get(segmentKey(i + 1))?.text ?? '')
        if (!translated || translated === source_text) continue
        isChanged = true
        // Only a word without quotes may need another style: "Note: new" holds a colon and gets
        // double quotes. Other tokens ask for the style they already have.
        const isPlain = token.type === 'scalar'
        CST.setScalarValue(token, translated, {
          // The lines of a long text stand further in than its key.
          afterKey: true,
          ...(isPlain && !staysText(translated) && { type: 'QUOTE_DOUBLE' }),
        })
      }
      // The tokens themselves are the keys. That works because the loop above changes them in
      // place and never replaces them.
      const added = new Map<unknown, FurtherText[]>()
      for (const [i, { forms, tags }] of again.texts.entries()) {
        const name = tags![0]!.split('.').at(-1)!
        const further = furtherTexts(
          name,
          forms,
          language,
          (form) => translations.get(segmentKey(i + 1, form))?.text,
        )
        if (further.length > 0) added.set(again.places[i], further)
      }
      if (added.size > 0) {
        isChanged = true
        addBeside(again.tokens, added)
      }
      const key = again.languageKey
      // Codes are compared, not spellings, so a key that already means the wanted language stays
      // as written.
      if (key && languageCode(key.name) !== languageCode(language)) {
        isChanged = true
        // Norwegian "no" would be read as false by some, so even a plain key becomes "no" in
        // double quotes.
        const isPlain = key.token.type === 'scalar' && staysText(language)
        key.token.source = isPlain ? language : JSON.stringify(language)
      }
      return isChanged ? again.tokens.map((token) => CST.stringify(token)).join('') : text
    },
  }
}

function read(text: string) {
  const parser = new Parser()
  const tokens = [...new Lexer().lex(text)].flatMap((lexeme) => [...parser.next(lexeme)])
  // The parser holds back the last document until it is told that the text has ended.
  tokens.push(...parser.end())
  const texts: FoundText[] = []
  const places: (CST.FlowScalar | CST.BlockScalar)[] = []
  let languageKey: { token: CST.FlowScalar; name: string } | undefined

  const add = (node: Scalar, path: readonly string[], forms?: string[]) => {
    const token = node.srcToken
    // Numbers, booleans, nulls and blank texts leave before either list grows, which keeps the two
    // in step.
    if (typeof node.value !== 'string' || !node.value.trim() || !token) return
    texts.push({ source_text: node.value, tags: [path.join('.')], ...(forms && { forms }) })
    places.push(token as CST.FlowScalar)
  }
  const walk = (node: ParsedNode | null, path: readonly string[], forms?: string[]) => {
    // An alias only repeats a node that is written elsewhere, so it has no words of its own to
    // translate.
    if (!node || isAlias(node)) return
    if (isScalar(node)) return add(node, path, forms)
    // "[a, b]" and "{…}" hold settings, and no sentences.
    if (node.flow) return
    if (isSeq(node)) {
      for (const [i, item] of node.items.entries()) walk(item as ParsedNode, [...path, String(i)])
    } else if (isMap(node)) {
      // All keys of a map are gathered before its values are walked, since the forms of a text are
      // found among its neighbours.
      const keys = node.items.map(({ key }) => String(isScalar(key) ? key.value : key))
      const all = new Set(keys)
      for (const [i, { value }] of node.items.entries()) {
        walk(value as ParsedNode | null, [...path, keys[i]!], formsBeside(keys[i]!, all))
      }
    }
  }
  // Without the source tokens no node would have a place to write to, and every text would be
  // skipped.
  for (const document of new Composer({ keepSourceTokens: true, logLevel: 'silent' }).compose(
    tokens,
  )) {
    const [problem] = document.errors
    if (problem) throw new Error(`Invalid YAML file: ${problem.message.slice(0, 100)}`)
    const { contents } = document
    // A language is taken only from a single key at the top that holds a map: "de" above "title"
    // gives the language de and the path "de.title". A second key beside "de" means there is none.
    if (isMap(contents) && contents.items.length === 1) {
      const { key, value } = contents.items[0] as unknown as { key: Scalar; value: unknown }
      const { srcToken: token, value: name } = key
      if (token && typeof name === 'string' && namesLanguage(name) && isMap(value)) {
        languageKey = { token: token as CST.FlowScalar, name }
      }
    }
    walk(contents as ParsedNode | null, [])
  }
  return { tokens, texts, places, languageKey }
}

type Item = CST.BlockMap['items'][number]

/** Writes further forms of some texts before them, in the same manner. */
function addBeside(
  tokens: readonly CST.Token[],
  added: ReadonlyMap<unknown, readonly FurtherText[]>,
) {
  // Places are gathered first and filled afterwards, because new items would shift the positions
  // while the document is still being visited.
  const found: { items: Item[]; at: number; further: readonly FurtherText[] }[] = []
  for (const document of tokens) {
    if (document.type !== 'document') continue
    CST.visit(document, (item, path) => {
      const further = added.get(item.value)
      if (!further) return
      const { items } = CST.visit.parentCollection(document, path) as CST.BlockMap
      found.push({ items, at: path.at(-1)![1], further })
    })
  }
  // From the last to the first: filling position 4 before position 1 leaves both numbers true.
  for (const { items, at, further } of found.toReversed()) {
    const next = further.map((each) => formBeside(items, at, each))
    // New items go before theirs, except at position 0, where they go in at 1: the indentation of
    // a first item is kept outside the map.
    items.splice(at || 1, 0, ...next)
  }
}

function formBeside(items: readonly Item[], at: number, { key, text }: FurtherText): Item {
  // A deep copy, so that its new key and text don't reach the item it was made from.
  const item = structuredClone(items[at]!)
  if (item.key?.type === 'scalar') item.key.source = key
  // The first one of all stands behind what leads to them.
  if (at === 0) item.start = structuredClone(items[1]?.start ?? item.start)
  const own = item.value as CST.FlowScalar | CST.BlockScalar
  CST.setScalarValue(own, text, {
    afterKey: true,
    ...(own.type === 'scalar' && !staysText(text) && { type: 'QUOTE_DOUBLE' }),
  })
  // A comment is about one of them, and the last line of a file may have no end.
  if (own.type !== 'block-scalar') {
    // Keeps the line end and drops a comment such as "# title". With no line end at all, the next
    // key would land on the same line.
    const end = own.end?.filter(({ type }) => type === 'newline') ?? []
    own.end = end.length ? end : [{ type: 'newline', offset: 0, indent: 0, source: '\n' }]
  }
  return item
}

/** Whether a word without quotes is read as the same text, by old readers, too: to them "no" is false. */
function staysText(text: string): boolean {
  // Refuses some harmless texts as well: "10:30" gets quotes for its colon.
  if (/^(y|n|yes|no|on|off|true|false|null|~)$/i.test(text) || /[:#]/.test(text)) return false
  try {
    // This level hides warnings but still lets errors be thrown, which the catch below needs.
    const logLevel = 'error'
    // "12" comes back as a number, and "1_000" does so under 1.1 only, so both versions have to
    // agree.
    return parse(text, { logLevel }) === text && parse(text, { logLevel, version: '1.1' }) === text
  } catch {
    // What can't be parsed at all, such as "[a", needs quotes too.
    return false
  }
}
