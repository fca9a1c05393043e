import { type Editor, Extension, type NodeViewRenderer, type Storage } from '@tiptap/core'
import { DOMSerializer } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { longText } from './RichText.tsx'

declare module '@tiptap/core' {
  interface Storage {
    lateViews: { wait: (element: Element, place: Place) => () => void }
  }
}

type Place = () => number | undefined

const key = new PluginKey<DecorationSet>('lateViews')
const isMet = { isMet: true }

/**
 * Views that cost much, such as those that React draws, for texts with thousands of blocks: while one
 * opens, its blocks stand there plainly, and each gets its view when it comes near the screen.
 */
export const LateViews = Extension.create({
  name: 'lateViews',
  addStorage: (): Storage['lateViews'] => ({ wait: () => () => {} }),
  addProseMirrorPlugins() {
    const { editor, storage } = this
    const places = new Map<Element, Place>()
    let observer: IntersectionObserver | undefined
    const meet = (entries: IntersectionObserverEntry[]) => {
      if (editor.isDestroyed) return
      const met = entries.flatMap(({ isIntersecting, target }) =>
        isIntersecting ? (places.get(target)?.() ?? []) : [],
      )
      if (met.length > 0) editor.view.dispatch(editor.state.tr.setMeta(key, met))
    }
    storage.wait = (element: Element, place: Place) => {
      const near = { rootMargin: '800px 0px', scrollMargin: '800px 0px' }
      observer ??= new IntersectionObserver(meet, near)
      places.set(element, place)
      observer.observe(element)
      return () => {
        places.delete(element)
        observer?.unobserve(element)
      }
    }
    // Not with the plugin's view, which ends whenever the editor gets another plugin.
    editor.on('destroy', () => observer?.disconnect())
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply(transaction, before) {
            const { doc } = transaction
            const met: number[] = transaction.getMeta(key) ?? []
            const marks = met.flatMap((from) => {
              const node = doc.nodeAt(from)
              return node ? Decoration.node(from, from + node.nodeSize, {}, isMet) : []
            })
            const kept = transaction.docChanged ? before.map(transaction.mapping, doc) : before
            return marks.length > 0 ? kept.add(doc, marks) : kept
          },
        },
        props: { decorations: (state) => key.getState(state) },
      }),
    ]
  },
})

/** True while the views of a text that was just opened are made for the first time. */
const isOpening = (editor: Editor) =>
  'contentComponent' in editor &&
  Boolean(editor.contentComponent) &&
  !(editor as { isEditorContentInitialized?: boolean }).isEditorContentInitialized

/** Gives a block its view when it is met. */
export const lateView =
  (view: NodeViewRenderer): NodeViewRenderer =>
  (props) => {
    const { editor, node, getPos } = props
    if (!isOpening(editor) || editor.state.doc.childCount <= longText) return view(props)
    const plain = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node))
    const dom = plain.dom as HTMLElement
    const leave = editor.storage.lateViews.wait(dom, getPos)
    return {
      dom,
      contentDOM: plain.contentDOM,
      // Refused, so that the block is drawn anew, and then with its view.
      update: (next, marks) =>
        next.sameMarkup(node) && !marks.some(({ spec }) => spec.isMet === true),
      destroy: leave,
    }
  }
