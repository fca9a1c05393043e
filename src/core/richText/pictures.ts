import { type Editor, Extension } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import { insertPoint } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { StorageObjectRef } from '#core/files/storageObjects.ts'
import { toast } from '#core/ui/toast.tsx'
import { cleanPaste, hasWords, type PastedPicture } from './cleanPaste.ts'
import { copyPictures } from './copyPictures.ts'

type Report = (percent: number) => void

/** Keeps a picture where the app keeps its files, and gives the attributes of its `image` node. */
export interface AddPicture {
  (
    file: File,
    onProgress?: Report,
  ): Promise<{ src: string; alt?: string } & Record<string, unknown>>
  /**
   * Who may read the text may read the files of this place. Pictures pasted from texts that keep theirs elsewhere are
   * copied there.
   */
  home?: Omit<StorageObjectRef, 'key'>
}

/** Keeps any other file, and gives the node that shows it. */
export type AddFile = (
  file: File,
  onProgress?: Report,
) => Promise<{ type: string; attrs: Record<string, unknown> }>

declare module '@tiptap/core' {
  interface Storage {
    pictures: { add?: AddPicture; addFile?: AddFile }
  }
}

type Change = { begin: object; position: number; sign: HTMLElement } | { end: object }
const key = new PluginKey<DecorationSet>('pictures')

const isPicture = ({ type }: File) => /^image\/(png|jpe?g|gif|webp|avif)$/.test(type)

/** How a text takes a file in, if it does. */
function wayIn(editor: Editor, file: File): AddFile | undefined {
  const { add, addFile } = editor.storage.pictures
  if (!add || !isPicture(file)) return addFile
  return async (picture, onProgress) => ({ type: 'image', attrs: await add(picture, onProgress) })
}

/**
 * Puts pictures and other files into the text as they arrive, at the places they were given, which may
 * have moved. One that fails keeps its place until it is tried again or given up.
 */
export async function insertPictures(editor: Editor, files: File[], position?: number) {
  const place = position ?? editor.state.selection.to
  let before: Promise<unknown> = Promise.resolve()
  await Promise.all(
    files.map((file) => {
      const add = wayIn(editor, file)
      if (!add) return undefined
      const { settled, done } = bringIn(editor, file, add, place, before)
      // They stand in the order in which they were given; one that failed holds up no other.
      before = settled
      return done
    }),
  )
}

function bringIn(
  editor: Editor,
  file: File,
  add: AddFile,
  position: number,
  before: Promise<unknown>,
) {
  const work = {}
  const sign = waitingSign(file.name)
  const change = (meta: Change) => editor.view.dispatch(editor.state.tr.setMeta(key, meta))
  const insert = async () => {
    const node = await add(file, sign.report)
    await before
    if (editor.isDestroyed) throw new Error('Its page was left before it had arrived.')
    const signs = key.getState(editor.state)
    const [place] = signs?.find(undefined, undefined, (spec) => spec.work === work) ?? []
    // Without a place, the text around it was deleted meanwhile.
    if (place) insertNode(editor, place.from, node)
  }
  /** Puts it in, or asks whether to try again. */
  const tryOnce = async (): Promise<boolean> => {
    try {
      await insert()
      return true
    } catch (error) {
      const reason = error instanceof Error ? error.message : undefined
      if (!editor.isDestroyed) sign.fail(reason)
      else toast.error(`“${file.name}” was not added`, { description: reason })
      return editor.isDestroyed
    }
  }
  change({ begin: work, position, sign: sign.element })
  const settled = tryOnce()
  const finish = async () => {
    let isDone = await settled
    while (!isDone && (await sign.wantsAgain())) isDone = await tryOnce()
    if (!editor.isDestroyed) change({ end: work })
  }
  return { settled, done: finish() }
}

function insertNode(editor: Editor, position: number, node: Awaited<ReturnType<AddFile>>) {
  const { state, schema } = editor
  const type = schema.nodes[node.type]
  // Beside the line, so that an empty one isn't replaced together with what else waits in it.
  const $position = state.doc.resolve(position)
  const beside =
    type &&
    (insertPoint(state.doc, position, type) ??
      // In the midst of a sentence, which stays whole.
      (type.isBlock && $position.parent.isTextblock
        ? insertPoint(state.doc, $position.end(), type)
        : undefined))
  if (!type || typeof beside !== 'number') {
    editor.chain().insertContentAt(position, node, { updateSelection: false }).run()
    return
  }
  const tr = state.tr.insert(beside, type.create(node.attrs))
  const end = beside + 1
  if (!tr.doc.resolve(end).nodeAfter) tr.insert(end, schema.nodes.paragraph!.create())
  // Typing would replace a selected picture, so the caret goes below it.
  if (tr.selection instanceof NodeSelection)
    tr.setSelection(TextSelection.near(tr.doc.resolve(end)))
  editor.view.dispatch(tr)
}

/** Takes the pictures out of a pasted text, and puts each where it stood once that text is there. */
export const keepPictures = (editor: Editor) =>
  editor.storage.pictures?.add &&
  ((pictures: PastedPicture[]) => {
    setTimeout(() => {
      for (const { file, load, mark } of pictures) {
        const place = editor.isDestroyed ? undefined : takeMark(editor, mark)
        const add = wayIn(editor, file)
        if (place === undefined || !add) continue
        const addLoaded: AddFile = async (_, onProgress) => add(await load!(), onProgress)
        void bringIn(editor, file, load ? addLoaded : add, place, Promise.resolve())
      }
    })
  })

function takeMark({ state, view }: Editor, mark: string): number | undefined {
  let range: [from: number, to: number] | undefined
  state.doc.descendants((node, place, parent, index) => {
    const at = node.isText ? node.text!.indexOf(mark) : -1
    if (at < 0) return
    const isAlone = parent!.childCount === 1 && node.text!.trim() === mark
    const $place = state.doc.resolve(place)
    // A line that held nothing else goes with it.
    range =
      isAlone && index === 0 && $place.node(-1).childCount > 1
        ? [$place.before(), $place.after()]
        : [place + at, place + at + mark.length]
  })
  if (range) view.dispatch(state.tr.delete(...range))
  return range?.[0]
}

/** Stands for a file on its way: how far it is, and what to do when it fails. */
function waitingSign(name: string) {
  const element = document.createElement('span')
  element.className = 'picture-waiting'
  element.contentEditable = 'false'
  element.setAttribute('role', 'status')
  const report = (percent?: number) => {
    element.textContent = `Adding ${name}… ${percent === undefined ? '' : `${percent}%`}`
  }
  report()
  let answer: (again: boolean) => void = () => {}
  const button = (label: string, again: boolean) => {
    const made = document.createElement('button')
    made.type = 'button'
    made.textContent = label
    made.addEventListener('click', () => {
      if (again) report()
      answer(again)
    })
    return made
  }
  const fail = (reason = '') =>
    element.replaceChildren(
      `“${name}” was not added. ${reason} `,
      button('Try again', true),
      button('Dismiss', false),
    )
  const wantsAgain = () =>
    new Promise<boolean>((resolve) => {
      answer = resolve
    })
  return { element, report, fail, wantsAgain }
}

/** Pictures that are pasted or dropped, alone or within a text. */
export const Pictures = Extension.create<
  Record<string, never>,
  { add?: AddPicture; addFile?: AddFile }
>({
  name: 'pictures',
  addStorage: () => ({}),
  transformPastedHTML(html) {
    const keep = keepPictures(this.editor)
    const home = this.editor.storage.pictures?.add?.home
    return cleanPaste(home && keep ? copyPictures(html, home, keep) : html, keep)
  },
  addProseMirrorPlugins() {
    const { editor } = this
    const take = (data: DataTransfer | null, position?: number) => {
      const files = [...(data?.files ?? [])].filter((file) => wayIn(editor, file))
      // A copied sheet or text of a word processor brings a picture of itself along.
      if (files.length === 0 || hasWords(data?.getData('text/html') ?? '')) return false
      void insertPictures(editor, files, position)
      return true
    }
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply(transaction, before) {
            const marks = before.map(transaction.mapping, transaction.doc)
            const change = transaction.getMeta(key) as Change | undefined
            if (!change) return marks
            if ('end' in change) {
              return marks.remove(
                marks.find(undefined, undefined, ({ work }) => work === change.end),
              )
            }
            const sign = Decoration.widget(change.position, change.sign, {
              work: change.begin,
              stopEvent: () => true,
              ignoreSelection: true,
            })
            return marks.add(transaction.doc, [sign])
          },
        },
        props: {
          decorations: (state) => key.getState(state),
          handlePaste: (_, event) => take(event.clipboardData),
          handleDrop: (view, event) => {
            const place = view.posAtCoords({ left: event.clientX, top: event.clientY })
            return take(event.dataTransfer, place?.pos)
          },
        },
      }),
    ]
  },
})
