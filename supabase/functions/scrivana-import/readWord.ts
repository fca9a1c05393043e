import { Buffer } from 'node:buffer'
import { strFromU8, strToU8, type Unzipped, unzipSync, zipSync } from 'fflate'
import mammoth from 'mammoth'
import { DamagedDocument, requireModestDocx } from '#lib/requireModestDocx.ts'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { Refusal } from '../_shared/reply.ts'
import { numberClauses } from './numberClauses.ts'
import { ruleStyle, toBlocks, type WordDocument } from './toBlocks.ts'

interface ReadFile {
  content: RichDocument
  warnings: string[]
}

const mebibyte = 1024 * 1024
/** A few kilobytes can unpack to gigabytes, and text of this length to minutes of work. */
const mostUnpacked = 100 * mebibyte
const mostText = 20 * mebibyte

export async function readWord(bytes: Uint8Array): Promise<ReadFile> {
  const parts = unpack(bytes)
  const text = parts['word/document.xml'] && strFromU8(parts['word/document.xml'])
  // What looks at the text below goes from tag to tag.
  if (!text || /<\w[^<>]*</.test(text)) throw unreadable()
  const partText = (path: string) => parts[path] && strFromU8(parts[path])
  const numbered = numberClauses(
    sayPlainly(text),
    partText('word/numbering.xml'),
    partText('word/styles.xml'),
  )
  parts['word/document.xml'] = strToU8(numbered)

  let found: WordDocument | undefined
  const { messages } = await mammoth
    .convertToHtml(
      { buffer: Buffer.from(zipSync(parts, { level: 0 })) },
      {
        transformDocument: (document: WordDocument) => {
          found = document
          // What it would make of the text itself isn't needed.
          return { ...document, children: [] }
        },
      },
    )
    .catch(() => {
      throw unreadable()
    })
  if (!found) throw unreadable()
  const { blocks, lost } = await toBlocks(found, pictureWidths(text))
  const warnings = new Set([...lost, ...lostParts(parts, text), ...messages.flatMap(lossOf)])
  return {
    content: blocks.length > 0 ? { type: 'doc', content: blocks } : emptyDocument,
    warnings: [...warnings],
  }
}

const unreadable = () =>
  new Refusal(422, 'unreadable_file', 'This file can’t be read. Is it a Word document (.docx)?')

const tooLong = () => new Refusal(413, 'too_large', 'This document is too long to be imported.')

function unpack(bytes: Uint8Array): Unzipped {
  let size = 0
  try {
    requireModestDocx(bytes)
  } catch (error) {
    throw error instanceof DamagedDocument ? unreadable() : tooLong()
  }
  try {
    return unzipSync(bytes, {
      filter: ({ name, originalSize }) => {
        size += originalSize
        if (size > mostUnpacked || (name.endsWith('.xml') && originalSize > mostText)) {
          throw tooLong()
        }
        return true
      },
    })
  } catch (error) {
    throw error instanceof Refusal ? error : unreadable()
  }
}

const opening = '<w:pPr>'
const closing = '</w:pPr>'

/**
 * Says in the text itself what stands among the properties that the reader passes over. Each part is looked
 * at once: a search that begins anew at every tag takes hours for a file made to that end.
 */
function sayPlainly(text: string): string {
  const said: string[] = []
  let at = 0
  for (;;) {
    const from = text.indexOf(opening, at)
    const to = from < 0 ? -1 : text.indexOf(closing, from)
    if (to < 0) break
    const end = to + closing.length
    const properties = text.slice(from, end)
    const before = text.slice(at, from)
    const paragraph = before.lastIndexOf('<')
    if (/<w:pageBreakBefore(?: w:val="(?:1|true|on)")?\/>/.test(properties)) {
      said.push(before, properties, '<w:r><w:br w:type="page"/></w:r>')
      at = end
    } else if (
      text.startsWith('</w:p>', end) &&
      /^<w:p(?: [^>]*)?>$/.test(before.slice(paragraph)) &&
      hasLineBelow(properties)
    ) {
      const rule = `<w:p><w:pPr><w:pStyle w:val="${ruleStyle}"/></w:pPr></w:p>`
      said.push(before.slice(0, paragraph), rule)
      at = end + '</w:p>'.length
    } else {
      said.push(before, properties)
      at = end
    }
  }
  const plain = [...said, text.slice(at)].join('')
  return markShaded(plain).replace(/<w:tblHeader w:val="(?:0|false|off)"\/>/g, '')
}

/** Words on a coloured ground are marked words; some writers know no other way to mark them. */
function markShaded(text: string): string {
  const [before, ...runs] = text.split('<w:rPr>')
  const marked = runs.map((run) => {
    const end = Math.max(0, run.indexOf('</w:rPr>'))
    const look = run
      .slice(0, end)
      .replace(/<w:shd [^<>]*\/>/g, (ground) =>
        /w:fill="(?!auto|ffffff)/i.test(ground) ? '<w:highlight w:val="yellow"/>' : '',
      )
    return `<w:rPr>${look}${run.slice(end)}`
  })
  return [before, ...marked].join('')
}

function hasLineBelow(properties: string): boolean {
  const from = properties.indexOf('<w:pBdr>')
  const line = from < 0 ? -1 : properties.indexOf('<w:bottom ', from)
  return line >= 0 && !properties.slice(from, line).includes('</w:pBdr>')
}

/** How wide the pictures are shown, in pixels and in the order in which they stand. */
const pictureWidths = (text: string) =>
  Array.from(text.matchAll(/<wp:extent\b[^<>]*\bcx="(\d+)"/g), ([, width]) =>
    Math.round(Number(width) / 9525),
  )

/** What a Word file holds outside its running text, or in ways that the editor has no form for. */
function lostParts(parts: Unzipped, text: string): string[] {
  const says = (name: RegExp) =>
    Object.entries(parts).some(
      ([path, part]) => name.test(path) && /<w:t[ >][^<]*[^<\s]/.test(strFromU8(part)),
    )
  const losses: [isLost: boolean, warning: string][] = [
    [says(/^word\/(header|footer)\d*\.xml$/), 'Headers and footers are left out.'],
    [says(/^word\/comments\.xml$/), 'Comments are left out.'],
    [/<w:(ins|del) /.test(text), 'Tracked changes were accepted.'],
    [/<w:cols [^>]*w:num="[2-9]/.test(text), 'Columns became running text.'],
    [/<w:color w:val="(?!auto|000000)/.test(text), 'Text colours are left out.'],
  ]
  return losses.flatMap(([isLost, warning]) => (isLost ? [warning] : []))
}

function lossOf({ message }: { message: string }): string[] {
  if (/ignored: m:/.test(message)) return ['Equations are left out.']
  if (/ignored: (c|dgm|wpg|wps|w:object)/.test(message))
    return ['Drawings and charts are left out.']
  if (/w:sym/.test(message)) return ['Some symbols are left out.']
  return []
}
