import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { dropTarget } from './blockDrop.ts'

interface Block {
  position: number
  node: Node
}

/** The block of the document's own level under the pointer. */
function blockUnder(view: EditorView, { clientX: left, clientY: top }: MouseEvent) {
  const found = view.posAtCoords({ left, top })
  if (!found) return undefined
  const { doc } = view.state
  const $position = doc.resolve(found.pos)
  if ($position.depth > 0) return { position: $position.before(1), node: $position.node(1) }
  // Pictures and other single things have no inside; the pointer may still be on one.
  const node = found.inside >= 0 ? doc.nodeAt(found.inside) : null
  return node ? { position: found.inside, node } : undefined
}

/** Others may have written above it since the pointer came. */
function placeOf(view: EditorView, { position, node }: Block): number | undefined {
  const { doc } = view.state
  if (position < doc.content.size && doc.nodeAt(position) === node) return position
  let found: number | undefined
  doc.forEach((child, offset) => {
    if (child === node) found = offset
  })
  return found
}

const grip = `<svg viewBox="0 0 10 16" width="10" height="16" fill="currentColor" aria-hidden="true">${[
  3, 8, 13,
]
  .map((y) => `<circle cx="2.5" cy="${y}" r="1.25"/><circle cx="7.5" cy="${y}" r="1.25"/>`)
  .join('')}</svg>`

/**
 * A handle beside the block under the pointer: dragged, it moves the block; pressed, it opens the
 * block's menu. Answers with how to take it away.
 */
export function blockDragHandle(view: EditorView, onPress: (position: number) => void): () => void {
  const container = view.dom.parentElement
  if (!container) return () => {}
  container.style.position = 'relative'
  const handle = document.createElement('div')
  handle.className = 'drag-handle'
  handle.dataset.dragHandle = 'true'
  handle.draggable = true
  handle.hidden = true
  handle.title = 'Drag to move, click for more'
  handle.innerHTML = grip
  container.append(handle)
  let current: Block | undefined

  const hide = () => {
    handle.hidden = true
    current = undefined
  }
  const follow = (event: MouseEvent) => {
    if (!view.editable) return hide()
    if (handle.contains(event.target as Element) || event.buttons > 0) return
    const style = getComputedStyle(view.dom)
    const edge = view.dom.getBoundingClientRect().left + Number.parseFloat(style.paddingLeft)
    // On its way to the handle.
    if (current && event.clientX < edge) return
    const block = blockUnder(view, event)
    const element = block && view.nodeDOM(block.position)
    if (!block || !(element instanceof HTMLElement)) return hide()
    if (current?.node === block.node && !handle.hidden) return
    current = block
    handle.hidden = false
    const box = element.getBoundingClientRect()
    const outer = container.getBoundingClientRect()
    const line = Number.parseFloat(getComputedStyle(element).lineHeight) || box.height
    // Of a page that is shown enlarged, boxes tell what is seen and styles what is meant.
    const zoom = container.currentCSSZoom ?? 1
    const middle = (Math.min(box.height / zoom, line) - handle.offsetHeight) / 2
    const top = (box.top - outer.top) / zoom + container.scrollTop + middle
    handle.style.top = `${top}px`
    handle.style.left = `${-handle.offsetWidth - 4}px`
  }
  const begin = (event: DragEvent) => {
    const position = current && placeOf(view, current)
    const element = position !== undefined && view.nodeDOM(position)
    if (position === undefined || !(element instanceof HTMLElement) || !event.dataTransfer) {
      event.preventDefault()
      return
    }
    const selection = NodeSelection.create(view.state.doc, position)
    view.dispatch(view.state.tr.setSelection(selection))
    const { dom, text, slice } = view.serializeForClipboard(selection.content())
    event.dataTransfer.clearData()
    event.dataTransfer.setData('text/html', dom.innerHTML)
    event.dataTransfer.setData('text/plain', text)
    event.dataTransfer.effectAllowed = 'move'
    event.dataTransfer.setDragImage(element, 0, 0)
    view.dragging = { slice, move: true }
    // The handle stands beside the text, and is pulled up and down there.
    document.addEventListener('dragover', drag, true)
    document.addEventListener('drop', drop, true)
  }
  const isNear = ({ clientX, clientY }: MouseEvent) => {
    const { left, right, top, bottom } = container.getBoundingClientRect()
    return (
      clientX > left - 60 && clientX < right + 60 && clientY > top - 60 && clientY < bottom + 60
    )
  }
  const line = document.createElement('div')
  line.className = 'drop-line'
  const drag = (event: DragEvent) => {
    if (!isNear(event)) return line.remove()
    const target = dropTarget(view, event)
    // The editor would show a place of its own.
    event.stopPropagation()
    event.preventDefault()
    if (!target) return line.remove()
    container.append(line)
    const outer = container.getBoundingClientRect()
    line.style.top = `${(target.top - outer.top) / (container.currentCSSZoom ?? 1) + container.scrollTop}px`
  }
  const drop = (event: DragEvent) => {
    if (!isNear(event)) return
    event.stopPropagation()
    event.preventDefault()
    const target = dropTarget(view, event)
    const { state } = view
    const { selection, tr } = state
    if (!target || !(selection instanceof NodeSelection)) return
    const { from, to, node } = selection
    if (target.position >= from && target.position <= to) return
    tr.delete(from, to)
    const place = tr.mapping.map(target.position)
    tr.insert(place, node).setSelection(NodeSelection.create(tr.doc, place))
    // A step of its own for Undo, however soon after the last one.
    view.dispatch(closeHistory(tr).setMeta('uiEvent', 'drop'))
    view.focus()
  }
  const stop = () => {
    line.remove()
    document.removeEventListener('dragover', drag, true)
    document.removeEventListener('drop', drop, true)
  }
  const end = () => {
    stop()
    const { dragging } = view
    // The drop itself may still be read. Left behind, the next thing dropped would count as a move.
    setTimeout(() => {
      if (view.dragging === dragging) view.dragging = null
    }, 50)
    hide()
  }
  const press = () => {
    const position = current && placeOf(view, current)
    if (position !== undefined) onPress(position)
  }

  container.addEventListener('mousemove', follow)
  container.addEventListener('mouseleave', hide)
  // Lines move while someone writes.
  view.dom.addEventListener('keydown', hide)
  handle.addEventListener('dragstart', begin)
  handle.addEventListener('dragend', end)
  handle.addEventListener('click', press)
  return () => {
    container.removeEventListener('mousemove', follow)
    container.removeEventListener('mouseleave', hide)
    stop()
    view.dom.removeEventListener('keydown', hide)
    handle.remove()
  }
}
