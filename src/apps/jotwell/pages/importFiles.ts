import type { Json } from '#core/data/client.ts'
import type { AddPicture } from '#core/richText/pictures.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { readTextFile } from '#lib/tables/decodeText.ts'
import { untitled } from './JotwellContent.ts'
import { readMarkdownPage } from './markdownFiles.ts'
import type { PageTree } from './usePageTree.ts'

interface Way {
  tree: Pick<PageTree, 'createPages'>
  parentId: string | null
  addPicture: AddPicture
  /** Told of the new pages that link to others. */
  onLinks: (documents: ReadonlyMap<string, RichDocument>) => Promise<void>
  /** Told how many of the pages are there. */
  onProgress: (done: number, all: number) => void
}

const isText = ({ name }: File) => /\.(md|markdown|txt)$/i.test(name)
const pathOf = (file: File) => file.webkitRelativePath || file.name

const byName = new Intl.Collator(undefined, { numeric: true })

/** A folder's own files stand before those of its subfolders. Browsers hand them over in any order. */
function inOrder(a: File, b: File): number {
  const [first, second] = [a, b].map((file) => pathOf(file).slice(0, -file.name.length))
  return byName.compare(first!, second!) || byName.compare(a.name, b.name)
}

/** Finds the file that a relative address in another one means; by its name alone where folders are unknown. */
export function findFile<T extends { path: string }>(
  files: readonly T[],
  from: string,
  address: string,
): T | undefined {
  if (/^([a-z][a-z\d+.-]*:|\/\/|#)/i.test(address)) return undefined
  let plain = address.replace(/[?#].*$/, '').replaceAll('\\', '/')
  try {
    plain = decodeURIComponent(plain)
  } catch {
    // A lone percent sign stands for itself.
  }
  const parts = plain.startsWith('/') ? [] : from.split('/').slice(0, -1)
  for (const part of plain.split('/')) {
    if (part === '..') parts.pop()
    else if (part && part !== '.') parts.push(part)
  }
  const path = parts.join('/').toLowerCase()
  const exact = files.find((file) => file.path.toLowerCase() === path)
  if (exact || !path) return exact
  const name = path.split('/').at(-1)
  const named = files.filter((file) => file.path.toLowerCase().split('/').at(-1) === name)
  return named.length === 1 ? named[0] : undefined
}

/** Stands for a page until the text is read: the reader knows web addresses alone. */
const standIn = 'https://page.invalid/'

/**
 * Marks the links between the files, but for those in code. One to a file that wasn't chosen leads nowhere, and
 * becomes text.
 */
const markLinks = (text: string, find: (address: string) => { id: string } | undefined) =>
  text
    .split(/(```[\s\S]*?```|`[^`\n]+`)/)
    .map((part, i) =>
      i % 2 === 1
        ? part
        : part.replace(
            /(?<!!)\[(?!!\[)([^\]\n]{1,1000})\]\(<?((?:[^()\n>]|\([^()\n]*\))+?)>?(?:\s+"[^"\n]*")?\)/g,
            (all, words, to) => {
              const page = find(to)
              if (page) return `[${words}](${standIn}${page.id})`
              if (/^([a-z][a-z\d+.-]*:|\/\/|#|www\.)/i.test(to)) return all
              return words === to ? words : `${words} (${to})`
            },
          ),
    )
    .join('')

/** The same text with links to pages, and with pictures where they are stored now. */
async function settle(
  node: RichNode,
  titles: ReadonlyMap<string, string>,
  pictureAt: (source: string) => Promise<Record<string, unknown>> | undefined,
): Promise<RichNode[]> {
  if (node.type === 'image') {
    const picture = pictureAt(textAttribute(node, 'src') ?? '')
    const attrs = picture && (await picture.catch(() => undefined))
    return [attrs ? { ...node, attrs: { ...node.attrs, ...attrs } } : node]
  }
  const link = node.marks?.find(({ type }) => type === 'link')
  const address = link && textAttribute(link, 'href')
  if (address?.startsWith(standIn)) {
    const pageId = address.slice(standIn.length)
    const marks = node.marks!.filter((mark) => mark !== link)
    const words = node.text ?? ''
    // The link shows the page's title; other words stay in front of it.
    const isTitle = words.trim().toLowerCase() === titles.get(pageId)?.toLowerCase()
    const text = { type: 'text', text: `${words} `, ...(marks.length > 0 && { marks }) }
    return [...(isTitle ? [] : [text]), { type: 'pageMention', attrs: { pageId } }]
  }
  if (!node.content) return [node]
  const content: RichNode[] = []
  for (const child of node.content) content.push(...(await settle(child, titles, pictureAt)))
  return [{ ...node, content }]
}

interface ReadPage {
  id: string
  path: string
  title: string
  icon?: string | null
  document?: RichDocument
}

const folderOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
const withoutEnding = (path: string) => path.replace(/\.\w+$/, '')

/**
 * Puts the pages of a subfolder below one page: the one that is called like the folder and stands beside it, or
 * an empty one. The chosen folder itself needs none.
 */
function inFolders(pages: readonly ReadPage[]): (ReadPage & { parent_id?: string })[] {
  const placed: (ReadPage & { parent_id?: string })[] = []
  const folders = new Map(pages.map(({ id, path }) => [withoutEnding(path), id]))
  const pageOf = (folder: string): string | undefined => {
    if (!folder.includes('/')) return undefined
    const known = folders.get(folder)
    if (known) return known
    const id = crypto.randomUUID()
    folders.set(folder, id)
    placed.push({ id, path: folder, title: nameOf(folder), parent_id: pageOf(folderOf(folder)) })
    return id
  }
  for (const page of pages) {
    const parent_id = pageOf(folderOf(page.path))
    placed.push({ ...page, parent_id })
  }
  return placed
}

/**
 * Makes a page of each Markdown file, below another page or at the top, and in the folders in which they lay.
 * Links between them lead to the new pages, and pictures that were chosen with them come along. Answers with the
 * first page and with the files that could not be read.
 */
export async function importFiles(files: readonly File[], way: Way) {
  const failed: string[] = []
  const texts = await Promise.all(
    files
      .filter(isText)
      .sort(inOrder)
      .map(async (file) => {
        const text = await readTextFile(file).catch(() => void failed.push(file.name))
        return { id: crypto.randomUUID(), path: pathOf(file), text: text ?? undefined }
      }),
  )
  const readable = texts.filter(({ text }) => text !== undefined)
  const pictures = files
    .filter((file) => !isText(file))
    .map((file) => ({
      path: pathOf(file),
      file,
      stored: undefined as ReturnType<AddPicture> | undefined,
    }))
  const read = readable.map(({ id, path, text }): ReadPage => {
    const marked = markLinks(text!, (address) => findFile(readable, path, address))
    const page = readMarkdownPage(marked)
    // Many programs keep a page's title in the name of its file alone.
    const name = withoutEnding(nameOf(path))
    return { id, path, ...page, title: page.title === untitled ? name : page.title }
  })
  const pages = inFolders(read)
  const titles = new Map(pages.map(({ id, title }) => [id, title]))

  const linked = new Map<string, RichDocument>()
  let first: string | undefined
  const step = 25
  for (let at = 0; at < pages.length; at += step) {
    const rows = await Promise.all(
      pages.slice(at, at + step).map(async ({ id, path, title, icon, document, parent_id }) => {
        if (!document) return { id, title, parent_id }
        const [settled] = await settle(document, titles, (source) => {
          const picture = findFile(pictures, path, source)
          if (picture) picture.stored ??= way.addPicture(picture.file)
          return picture?.stored
        })
        return { id, title, icon, parent_id, content_tiptap: settled as unknown as Json }
      }),
    )
    const isMade = await way.tree.createPages(rows, way.parentId)
    if (!isMade) {
      failed.push(...pages.slice(at).flatMap(({ path, document }) => (document ? path : [])))
      break
    }
    first ??= rows[0]?.id
    way.onProgress(Math.min(at + step, pages.length), pages.length)
    for (const { id, content_tiptap } of rows) {
      if (JSON.stringify(content_tiptap ?? null).includes('"pageMention"')) {
        linked.set(id, content_tiptap as unknown as RichDocument)
      }
    }
  }
  await way.onLinks(linked)
  return { first, failed }
}
