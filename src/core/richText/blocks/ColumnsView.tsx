import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Columns3, Minus, Plus } from 'lucide-react'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { columnTexts, leastColumns, mostColumns } from './columnTexts.ts'

/** Texts side by side. */
export function ColumnsView({ node, editor, updateAttributes }: NodeViewProps) {
  const texts = columnTexts(node.attrs)
  const count = texts.length
  const resize = async (wanted: number) => {
    const next = Math.min(mostColumns, Math.max(leastColumns, wanted))
    if (next === count) return
    const isEmpty = texts.slice(next).every((text) => !text.trim())
    const agreed =
      isEmpty ||
      (await confirm({
        title: 'Remove this column?',
        description: 'Removing this column will discard its content. Continue?',
        confirmLabel: 'Remove',
        destructive: true,
      }))
    if (!agreed) return
    const contents = Array.from({ length: next }, (_, at) => texts[at] ?? '')
    updateAttributes({ columnCount: next, contents })
  }
  const { isEditable } = editor
  return (
    <NodeViewWrapper
      data-type="columns"
      contentEditable={false}
      className="group/columns relative my-3"
    >
      {isEditable && (
        <div className="absolute right-0 bottom-full z-10 flex h-7 items-center gap-1 rounded-md bg-background pl-2 text-muted-foreground text-xs not-group-hover/columns:not-group-focus-within/columns:out-of-sight pointer-coarse:not-group-focus-within/columns:hidden transition-opacity">
          <Columns3 aria-hidden className="size-3.5" />
          <span className="mr-1">{count} columns</span>
          <IconButton
            icon={Minus}
            label="Remove column"
            size="icon-sm"
            disabled={count <= leastColumns}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => resize(count - 1)}
          />
          <IconButton
            icon={Plus}
            label="Add column"
            size="icon-sm"
            disabled={count >= mostColumns}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => resize(count + 1)}
          />
        </div>
      )}
      <div className="columns-grid" data-count={count}>
        {texts.map((text, at) => (
          <textarea
            // biome-ignore lint/suspicious/noArrayIndexKey: columns have no other name than their place.
            key={at}
            aria-label={`Column ${at + 1}`}
            placeholder={`Column ${at + 1}...`}
            readOnly={!isEditable}
            value={text}
            onChange={({ target }) =>
              updateAttributes({
                contents: texts.map((held, other) => (other === at ? target.value : held)),
              })
            }
            className="field-sizing-content min-h-16 w-full resize-none rounded-md border border-transparent bg-muted/60 p-2.5 outline-none hover:border-border focus:border-ring"
          />
        ))}
      </div>
    </NodeViewWrapper>
  )
}
