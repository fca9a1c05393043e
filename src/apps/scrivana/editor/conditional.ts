import { Node } from '@tiptap/core'

const attribute = (name: string, fallback = '') => ({
  [name]: {
    default: fallback,
    parseHTML: (element: HTMLElement) => element.getAttribute(`data-${name}`) || fallback,
    renderHTML: (held: Record<string, unknown>) => ({ [`data-${name}`]: held[name] }),
  },
})

/**
 * Blocks that belong to the text only while a variable fits: `lib/richText/fillIn.ts` decides. To put
 * the selected blocks into one: `editor.commands.wrapIn('conditional', { variable, operator, value })`;
 * to take them out again: `editor.commands.lift('conditional')`.
 */
export const Conditional = Node.create({
  name: 'conditional',
  group: 'block',
  content: 'block+',
  defining: true,
  addAttributes: () => ({
    ...attribute('variable'),
    ...attribute('operator', 'not_empty'),
    ...attribute('value'),
  }),
  parseHTML: () => [{ tag: 'div[data-type="conditional"]' }],
  renderHTML: ({ node, HTMLAttributes }) => {
    const { variable, operator, value } = node.attrs
    const words = { equals: '=', not_equals: '≠' }[operator as string]
    const asked = ['not_empty', 'empty'].includes(operator) ? '' : ` “${value}”`
    const label = `If ${variable || '…'} ${words ?? operator.replace('_', ' ')}${asked}`
    return ['div', { ...HTMLAttributes, 'data-type': 'conditional', 'data-label': label }, 0]
  },
})
