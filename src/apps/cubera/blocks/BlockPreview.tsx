import type { ReactNode } from 'react'

const line = (width: string) => <span className={`block h-1.5 rounded-full bg-input ${width}`} />
const row = (sign: ReactNode, width: string) => (
  <span className="flex items-center gap-2">
    <span className="w-3 text-center text-muted-foreground text-xs">{sign}</span>
    {line(width)}
  </span>
)
const box = (content: ReactNode, more = '') => (
  <span
    className={`grid h-12 place-items-center rounded-md bg-accent text-muted-foreground ${more}`}
  >
    {content}
  </span>
)

const pictures: Record<string, ReactNode> = {
  paragraph: [line('w-full'), line('w-11/12'), line('w-2/3')],
  heading1: [
    <b key="h" className="text-xl">
      Heading
    </b>,
    line('w-3/4'),
  ],
  heading2: [
    <b key="h" className="text-base">
      Heading
    </b>,
    line('w-3/4'),
  ],
  heading3: [<b key="h">Heading</b>, line('w-3/4')],
  blockquote: (
    <span className="flex flex-col gap-2 border-input border-l-3 pl-3">
      {line('w-11/12')}
      {line('w-2/3')}
    </span>
  ),
  horizontalRule: [line('w-2/3'), <hr key="rule" />, line('w-1/2')],
  bulletList: [row('•', 'w-2/3'), row('•', 'w-1/2'), row('•', 'w-3/5')],
  orderedList: [row('1.', 'w-2/3'), row('2.', 'w-1/2'), row('3.', 'w-3/5')],
  taskList: [row('☑', 'w-2/3'), row('☐', 'w-1/2'), row('☐', 'w-3/5')],
  callout: (
    <span className="flex items-center gap-2 rounded-md bg-accent p-3">💡 {line('w-2/3')}</span>
  ),
  toggle: [row('▾', 'w-1/2'), row('', 'w-2/3')],
  table: (
    <span className="grid grid-cols-3 max-sm:grid-cols-2 gap-px overflow-hidden rounded-sm border bg-border">
      {Array.from({ length: 9 }, (_, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the cells never change.
        <span key={i} className={i < 3 ? 'h-4 bg-accent' : 'h-4 bg-card'} />
      ))}
    </span>
  ),
  columns: (
    <span className="grid grid-cols-2 gap-4">
      <span className="flex flex-col gap-2">{[line('w-full'), line('w-2/3')]}</span>
      <span className="flex flex-col gap-2">{[line('w-full'), line('w-1/2')]}</span>
    </span>
  ),
  codeBlock: box(<code className="font-mono text-xs">{'const total = a + b'}</code>),
  equation: box(<i className="font-serif text-base">a² + b² = c²</i>, 'bg-transparent'),
  image: box('🏞️'),
  video: box('▶'),
  audio: row('▶', 'w-full'),
}

/** What a block looks like in a text, in small. */
export const BlockPreview = ({ blockId }: { blockId: string }) => (
  <div aria-hidden className="flex flex-col justify-center gap-2 rounded-md border bg-card p-3">
    {wrap(pictures[blockId]) ?? <span className="h-3 rounded-sm bg-accent" />}
  </div>
)

const wrap = (picture: ReactNode) =>
  Array.isArray(picture)
    ? // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change.
      picture.map((part, i) => <span key={i}>{part}</span>)
    : picture
