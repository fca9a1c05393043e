// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'
import { blocksToEditorDoc, markdownToBlocks } from './JotwellContent.ts'

const blocksIn = (markdown: string) =>
  markdownToBlocks(markdown).blocks.map(({ type, content }) => {
    const { text, code, url, language, checked, level, icon, color, rows } = content
    const facts = [
      text ?? code ?? url,
      language,
      checked,
      icon,
      color,
      rows && JSON.stringify(rows),
    ]
    const name = type === 'heading3' ? `heading3/${level}` : type
    return [name, ...facts.filter((fact) => fact !== undefined)].join(' ').replaceAll('\n', '/')
  })

it('nests lists as deep as their lines stand, and goes on counting behind what lies between', () => {
  const markdown = '1. a\n   - b\n     - [x] c\n   - d\n2. e\n- f'
  const shape = (node: { type: string; content?: object[]; text?: string }): string =>
    node.text ??
    `${node.type.replace(/(?:List|Item)$/, '')}(${(node.content ?? []).map((each) => shape(each as typeof node)).join(' ')})`
  const { blocks } = markdownToBlocks(markdown)
  const short = (isNested: boolean) =>
    shape(blocksToEditorDoc(blocks, { isNested })).replace(/paragraph\((\w)\)/g, '$1')
  expect(short(true)).toBe(
    'doc(ordered(list(a bullet(list(b task(task(c))) list(d))) list(e)) bullet(list(f)))',
  )
  expect(short(false)).toBe(
    'doc(ordered(list(a)) bullet(list(b)) task(task(c)) bullet(list(d)) ordered(list(e)) bullet(list(f)))',
  )
})

it('keeps what stands below an item of a list in that item', () => {
  const markdown =
    '- One\n\n  More of one\n\n  - Two\n\n    ```\n    code\n    ```\n\n  Still one\n- Three\n\nOutside\n'
  const page = blocksToEditorDoc(markdownToBlocks(markdown).blocks, { isNested: true })
  const [list, outside, ...others] = page.content!
  expect(list!.content!.map(({ content }) => content!.map(({ type }) => type))).toEqual([
    ['paragraph', 'paragraph', 'bulletList', 'paragraph'],
    ['paragraph'],
  ])
  const inner = list!.content![0]!.content![2]!.content![0]!.content!
  expect(inner.map(({ type }) => type)).toEqual(['paragraph', 'codeBlock'])
  expect([outside!.type, others]).toEqual(['paragraph', []])
})

it.each([
  ['# One\n# Two', 'One', undefined, ['heading1 Two']],
  ['---\ntitle: One\n---\n# One\n# One', 'One', undefined, ['heading1 One']],
  ['# 🚀 Launch', 'Launch', '🚀', []],
  ['# 5 ways', 'ways', '5', []],
  ['---\ntitle: "A: b"\nicon: 📌\n: x\n---\n# One', 'A: b', '📌', ['heading1 One']],
  ['', 'Imported Document', undefined, []],
])('takes the title of %j', (markdown, title, icon, blocks) => {
  expect(markdownToBlocks(markdown)).toMatchObject({ title, icon })
  expect(blocksIn(markdown)).toEqual(blocks)
})

it.each([
  ['## a\n### b\n##### c', ['heading2 a', 'heading3/3 b', 'heading3/5 c']],
  ['---\n***\n- a\n* b', ['divider', 'divider', 'bullet a', 'bullet b']],
  ['-[x]a\n- [ ] b\n2. c\n3) d', ['todo a true', 'todo b false', 'numbered c', 'paragraph 3) d']],
  ['> a\n> b\n\n> c', ['quote a/b', 'quote c']],
  ['> [!callout icon="🔥" color="red"]\n> a\n> b', ['callout a/b 🔥 red']],
  ['> [!callout]\n> a', ['callout a 💡 default']],
  ['```\n# a\n```\n```ts\nb | c\n```', ['code # a text', 'code b | c ts']],
  ['| a | b |\n|:-|-|\n| 1 |\nx', ['table [["a","b"],["1",""]]', 'paragraph x']],
  [
    'See ![p](https://a.b/c_d.png) there',
    ['paragraph See', 'image https://a.b/c_d.png', 'paragraph there'],
  ],
])('reads %j', (markdown, blocks) => expect(blocksIn(markdown)).toEqual(blocks))

it.each([
  ['a_b_c', 'a b/italic c'],
  ['`a_b_c` **d**', 'a_b_c/code   d/bold'],
  ['***a***', 'a/bold,italic'],
  ['`<b>x</b>` <b>y</b>', '<b>x</b>/code   y/bold'],
  ['ssh <user>@<host> if a<b, 10<sup>6</sup> m<sup>x</sup>', 'ssh <user>@<host> if a<b, 10 ⁶  m x'],
  ['1\\. 5\\*3\\*2 \\_x\\_', '1. 5*3*2 _x_'],
  ['5*3*2, a * b * c *d*', '5*3*2, a * b * c  d/italic'],
  ['<https://x.y/a_b_c>', 'https://x.y/a_b_c/link https://x.y/a_b_c'],
  ['[a](https://x.y/b_(c) "d").', 'a/link https://x.y/b_(c) .'],
  ['[a](https://x.y/b_c_d) [e](javascript:f)', 'a/link https://x.y/b_c_d   e'],
])('formats %j', (markdown, expected) => {
  const { content } = blocksToEditorDoc(markdownToBlocks(markdown).blocks).content![0]!
  const runs = content!.map(({ text, marks = [] }) => {
    const names = marks.map(({ type, attrs }) => (attrs ? `${type} ${attrs.href}` : type))
    return names.length > 0 ? `${text}/${names}` : text
  })
  expect(runs.join(' ')).toBe(expected)
})

it('writes a page that reads back the same', () => {
  const markdown = `## Plan with **bold**, *italic* and [a link](https://a.example/b_c)

- one
- two

1. first
2. second

- [x] done
- [ ] open

> quoted

> [!callout icon="🔥" color="red"]
> careful

\`\`\`ts
const a_b_c = 1
\`\`\`

\`\`\`\`md
\`\`\`
a
\`\`\`
\`\`\`\`

| Name | Count |
| --- | --- |
| a \\| b | 2 |

---

![Alt](https://a.example/p.png)
`
  expect(toMarkdown(blocksToEditorDoc(markdownToBlocks(markdown).blocks))).toBe(markdown)
})
