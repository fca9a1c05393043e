import type { ImapFlow, MessageStructureObject } from 'imapflow'
import { readCharset } from '../readCharset.ts'
import { storable } from '../storable.ts'

type Part = MessageStructureObject

interface MailParts {
  /** What is read, in its order. */
  texts: Part[]
  /** The same in other versions, for where those show nothing. */
  others: Part[]
  /** Pictures that stand in the page. */
  pictures: Part[]
  files: Part[]
}

const isAnyOf = (type: string, ...kinds: string[]) => kinds.includes(type.toLowerCase())

export const isPage = ({ type }: Part): boolean => isAnyOf(type, 'text/html')

const namedAs = ({ dispositionParameters, parameters }: Part) =>
  dispositionParameters?.filename ?? parameters?.name

/**
 * What each part of a mail is there for. Programs put words before and after a page, and send files and photos as if they
 * were some: whatever isn't shown is a file, or nobody would ever see it.
 */
export function sortParts(mail: Part): MailParts {
  const sorted = sort(mail)
  if (sorted.texts.some(isPage)) return sorted
  return { ...sorted, pictures: [], files: [...sorted.pictures, ...sorted.files] }
}

function sort(node: Part, within = '', isLater = false): MailParts {
  const none: MailParts = { texts: [], others: [], pictures: [], files: [] }
  const isVersion = isAnyOf(within, 'multipart/alternative')
  if (node.childNodes?.length && !/^message\//i.test(node.type)) {
    const sorted: MailParts[] = []
    for (const child of node.childNodes) {
      const hasWords = isLater || sorted.some(({ texts }) => texts.length > 0)
      sorted.push(sort(child, node.type, hasWords))
    }
    const all = (kind: keyof MailParts) => sorted.flatMap((each) => each[kind])
    const rest = { others: all('others'), pictures: all('pictures'), files: all('files') }
    if (!isAnyOf(node.type, 'multipart/alternative')) return { texts: all('texts'), ...rest }
    const best =
      sorted.findLast(({ texts }) => texts.some(isPage)) ??
      sorted.findLast(({ texts }) => texts.length > 0)
    const others = sorted.flatMap((each) => (each === best ? [] : each.texts))
    return { ...rest, texts: best?.texts ?? [], others: [...rest.others, ...others] }
  }
  if (node.disposition !== 'attachment') {
    // One that says that it has parts, and has none, is all words.
    const isText = /^(text\/(plain|html)|multipart\/.*)$/i.test(node.type)
    if (isText && (isVersion || !isLater || !namedAs(node))) return { ...none, texts: [node] }
    // Versions that few programs read, such as "text/enriched".
    if (isVersion && /^text\/(?!calendar)/i.test(node.type)) return none
    const isWithin = isAnyOf(within, 'multipart/related') || !namedAs(node)
    if (node.id && isWithin && pictureType(node)) return { ...none, pictures: [node] }
  }
  return { ...none, files: [node] }
}

/** The leaves of a mail's structure, in their order. What was passed on as a file stays one. */
export const partsOf = (node: Part): Part[] =>
  node.childNodes && !/^message\//i.test(node.type) ? node.childNodes.flatMap(partsOf) : [node]

/**
 * All that servers say is read as UTF-8. Where a program wrote a file's name in an older charset, the head of that part is
 * read once more, as it came.
 */
export async function readOlderNames(client: ImapFlow, uid: number, mail: Part): Promise<void> {
  const broken = partsOf(mail)
    .filter((part) => namedAs(part)?.includes('\ufffd'))
    .slice(0, 50)
  if (broken.length === 0) return
  const headOf = ({ part = '1' }: Part) => `${part}.mime`
  const query = { uid: true, bodyParts: broken.map(headOf) }
  const found = (await client.fetchOne(String(uid), query, { uid: true })) || undefined
  for (const part of broken) {
    const head = readCharset(found?.bodyParts?.get(headOf(part)) ?? new Uint8Array())
    const [, quoted, plain] = /name\s*=\s*(?:"([^"]*)"|([^\s;]+))/i.exec(head) ?? []
    const filename = quoted ?? plain
    if (filename) part.dispositionParameters = { ...part.dispositionParameters, filename }
  }
}

/** As a page can show it; some programs leave that to the file's name. */
export function pictureType(part: Part): string | undefined {
  const told = isAnyOf(part.type, 'application/octet-stream') ? nameOf(part) : part.type
  const kind = /[./x-]p?(png|jpe?g|gif|webp|bmp)$/i.exec(told)?.[1]
  return kind && `image/${kind.toLowerCase()}`
}

/** What turns the direction of writing shows "billfdp.exe" as "billexe.pdf". */
const turning = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g

export const nameOf = (part: Part): string =>
  storable(namedAs(part)?.replace(turning, ''), 300).trim() ||
  (/^message\//i.test(part.type)
    ? 'mail.eml'
    : /calendar/i.test(part.type)
      ? 'invitation.ics'
      : 'file')
