import { FileWarning } from 'lucide-react'
import { useState, useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { plural } from '#lib/text.ts'
import type { Stranded, StrandedText } from './strandedTexts.ts'

interface StrandedTextsProps {
  stranded: Stranded
  workspaceId: string | undefined
  /** What the app calls one of its texts: "page". */
  noun: string
  /** Makes a new one of it, and says whether that was done. */
  onKeep: (title: string, document: RichDocument) => Promise<boolean>
}

const wordsOf = ({ document }: StrandedText) => docText(document).text.trim()

/** Beside the app's buttons: texts that can't be stored where they were written, and the way to keep them. */
export function StrandedTexts({ stranded, workspaceId, noun, onKeep }: StrandedTextsProps) {
  const all = useSyncExternalStore(stranded.subscribe, stranded.texts)
  const texts = all.filter((text) => text.workspaceId === workspaceId)
  const [busy, setBusy] = useState<string>()
  const keep = async (text: StrandedText) => {
    setBusy(text.key)
    const [title = ''] = wordsOf(text).split('\n')
    try {
      if (await onKeep(title.slice(0, 100) || 'Untitled', text.document)) await text.drop()
    } finally {
      setBusy(undefined)
    }
  }
  if (texts.length === 0) return null
  return (
    <Popover
      align="end"
      className="w-96 max-w-[90vw]"
      title="Written, and not saved"
      trigger={
        <Button variant="ghost" size="sm" className="text-destructive">
          <FileWarning aria-hidden /> {plural(texts.length, 'unsaved text')}
        </Button>
      }
    >
      <p className="text-muted-foreground">
        The {noun} was deleted, or isn’t shared with you any more. Your words are still on this
        device.
      </p>
      <ul className="max-h-80 divide-y overflow-auto">
        {texts.map((text) => (
          <li key={text.key} className="grid gap-2 py-3">
            <p className="line-clamp-4 whitespace-pre-line break-words">
              {wordsOf(text) || 'Without words'}
            </p>
            <div className="flex justify-end gap-1">
              <Button size="sm" variant="ghost" onClick={() => void text.drop()}>
                Discard
              </Button>
              <Button
                size="sm"
                variant="outline"
                disabled={busy === text.key}
                onClick={() => void keep(text)}
              >
                Save as a new {noun}
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </Popover>
  )
}
