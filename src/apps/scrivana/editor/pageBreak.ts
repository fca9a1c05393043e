import { Node } from '@tiptap/core'

/** Where a new page begins, on paper and in files. */
export const PageBreak = Node.create({
  name: 'pageBreak',
  group: 'block',
  atom: true,
  parseHTML: () => [
    { tag: 'div[data-type="page-break"]' },
    { tag: 'div', getAttrs: ({ style }) => style.breakAfter === 'page' && null },
  ],
  renderHTML: () => ['div', { 'data-type': 'page-break', class: 'page-break' }, 'PAGE BREAK'],
  renderText: () => '\f',
})
