import type { NodeViewRenderer } from '@tiptap/core'

/**
 * A line that opens and closes what stands below it. Drawn without React, since a long text may have
 * thousands.
 */
export const ToggleView: NodeViewRenderer = ({ node: first, editor, getPos }) => {
  let node = first
  const dom = document.createElement('div')
  dom.dataset.type = 'toggle'
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'toggle-mark'
  button.contentEditable = 'false'
  const contentDOM = document.createElement('div')
  dom.append(button, contentDOM)

  const show = (isExpanded: boolean) => {
    dom.dataset.expanded = String(isExpanded)
    button.setAttribute('aria-expanded', String(isExpanded))
    button.setAttribute('aria-label', isExpanded ? 'Collapse toggle' : 'Expand toggle')
  }
  show(node.attrs.expanded !== false)
  // The text keeps its selection.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', () => {
    const isExpanded = dom.dataset.expanded === 'true'
    const position = getPos()
    // Readers open it for themselves alone.
    if (!editor.isEditable || position === undefined) return show(!isExpanded)
    editor.view.dispatch(editor.state.tr.setNodeAttribute(position, 'expanded', !isExpanded))
  })
  return {
    dom,
    contentDOM,
    update(next) {
      if (next.type !== node.type) return false
      if (next.attrs.expanded !== node.attrs.expanded) show(next.attrs.expanded !== false)
      node = next
      return true
    },
    stopEvent: ({ target }) => target === button,
    ignoreMutation: ({ type, target }) => type !== 'selection' && !contentDOM.contains(target),
  }
}
