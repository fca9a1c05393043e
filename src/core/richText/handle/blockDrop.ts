import type { ResolvedPos } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'

/** Blocks that hold others of their own, so that one can be put among them. */
const rooms = new Set(['doc', 'toggleContent'])

/** How deep the block stands among which another one can be put. */
function depthOf($place: ResolvedPos): number {
  for (let depth = $place.depth; depth > 0; depth--) {
    if (rooms.has($place.node(depth - 1).type.name)) return depth
  }
  return 0
}

interface Target {
  /** Between which blocks. */
  position: number
  /** Where the line is that shows it. */
  top: number
}

/**
 * Where a block lands that is dragged by its handle: above the block under the pointer, or below it from its
 * lower half on. The pointer may be beside the text, where the handle is.
 */
export function dropTarget(view: EditorView, { clientX, clientY }: MouseEvent): Target | undefined {
  const box = view.dom.getBoundingClientRect()
  const style = getComputedStyle(view.dom)
  const left = box.left + Number.parseFloat(style.paddingLeft) + 2
  const right = box.right - Number.parseFloat(style.paddingRight) - 2
  const top = Math.min(Math.max(clientY, box.top + 1), box.bottom - 1)
  const found = view.posAtCoords({ left: Math.min(Math.max(clientX, left), right), top })
  if (!found) return undefined
  const { doc } = view.state
  const $place = doc.resolve(
    found.inside >= 0 && doc.nodeAt(found.inside)?.isAtom ? found.inside : found.pos,
  )
  const depth = depthOf($place)
  const start = depth > 0 ? $place.before(depth) : $place.pos
  const node = doc.nodeAt(start)
  const element = node && view.nodeDOM(start)
  if (!node || !(element instanceof HTMLElement)) return { position: start, top: box.bottom }
  const block = element.getBoundingClientRect()
  const isBelow = clientY > block.top + block.height / 2
  return {
    position: isBelow ? start + node.nodeSize : start,
    top: isBelow ? block.bottom : block.top,
  }
}
