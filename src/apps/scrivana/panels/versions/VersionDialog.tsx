import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { diffLines, docToLines } from '#lib/compare/lines.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { ReadingText } from '../../editor/ReadingText.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { type ScrivanaVersion, versionText } from '../../records/versions.ts'

interface VersionDialogProps {
  version: ScrivanaVersion
  onClose: () => void
}

/** One version: what has changed since, what it said, and the way back to it. */
export function VersionDialog({ version, onClose }: VersionDialogProps) {
  const { content, isEditable, replaceText } = useOpenDocument()
  const query = useQuery(versionText(version.id))
  const [current] = useState(content)
  const [shown, setShown] = useState<'changes' | 'text'>('changes')
  const name = `Version ${version.version_number}`
  const restore = async () => {
    if (!query.data) return
    await replaceText(query.data, `Before restoring version ${version.version_number}`)
    toast.success(`${name} restored`, {
      description: 'What stood here before is kept as a version of its own.',
    })
    onClose()
  }
  return (
    <Dialog open size="lg" onOpenChange={onClose} title={name} description={version.change_summary}>
      <DialogBody className="flex flex-col gap-3">
        <SegmentedControl
          label="Shown"
          value={shown}
          onValueChange={setShown}
          options={[
            { value: 'changes', label: 'Changes since' },
            { value: 'text', label: 'This version' },
          ]}
        />
        <QueryView query={query} failure="This version could not be loaded.">
          {(text) =>
            shown === 'text' ? (
              <div className="rounded-md border bg-card px-8 py-6">
                <ReadingText content={text} label={name} />
              </div>
            ) : (
              <Changes version={text} current={current} />
            )
          }
        </QueryView>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {isEditable && (
          <Button disabled={!query.data} onClick={restore}>
            Restore this version
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}

const looks = {
  same: { sign: ' ', said: '', look: 'text-muted-foreground' },
  added: { sign: '+', said: 'Added: ', look: 'bg-success-tint' },
  removed: { sign: '−', said: 'Removed: ', look: 'bg-destructive-tint' },
}
/** Lines that stay are shown this far around each change. */
const around = 2

/** Variables, fields and line breaks as people see them, for lines that only know letters. */
function inWords(node: RichNode): RichNode {
  const name = textAttribute(node, 'variableName') ?? textAttribute(node, 'label') ?? ''
  const words = { variable: `{{${name}}}`, formField: `[${name}]`, hardBreak: '\n' }[node.type]
  if (words) return { type: 'text', text: words }
  return node.content ? { ...node, content: node.content.map(inWords) } : node
}

function Changes({ version, current }: { version: RichDocument; current: RichDocument }) {
  const entries = useMemo(
    () => diffLines(docToLines(inWords(version)), docToLines(inWords(current))),
    [version, current],
  )
  const changed = entries.flatMap(({ type }, i) => (type === 'same' ? [] : [i]))
  if (changed.length === 0) {
    const isSame = JSON.stringify(version) === JSON.stringify(current)
    return (
      <p className="text-muted-foreground">
        {isSame
          ? 'The document still reads like this.'
          : 'The text is the same. Other parts differ, such as its formatting, pictures or code.'}
      </p>
    )
  }
  const near = new Set(
    changed.flatMap((i) => Array.from({ length: 2 * around + 1 }, (_, n) => i + n - around)),
  )
  return (
    <ol aria-label="Changes" className="overflow-hidden rounded-md border text-sm">
      {entries.map(({ type, text }, i) => {
        if (!near.has(i)) {
          const isFirst = i === 0 || near.has(i - 1)
          // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other name and never move.
          return isFirst && <li key={i} aria-hidden className="h-3 border-y border-dashed" />
        }
        const { sign, said, look } = looks[type]
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other name and never move.
          <li key={i} className={cn('flex gap-2 px-3 py-1', look)}>
            <span aria-hidden className="w-3 shrink-0 text-center font-mono">
              {sign}
            </span>
            <span className="min-w-0 whitespace-pre-wrap">
              <span className="sr-only">{said}</span>
              {text || ' '}
            </span>
          </li>
        )
      })}
    </ol>
  )
}
