import { useState } from 'react'
import { FindBar } from '#core/richText/FindBar.tsx'
import { replaceAll, replaceFound } from '#core/richText/find.ts'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'

/** Looks for words in the document, and puts others in their place. */
export default function FindReplaceBar({ open, onClose }: OverlayProps) {
  const { editor, isEditable } = useOpenDocument()
  const [text, setText] = useState('')
  if (!open || !editor) return null
  return (
    <div className="fixed top-42 right-14 z-20 print:hidden">
      <FindBar editor={editor} placeholder="Find in document" onClose={onClose}>
        {isEditable && (
          <div className="flex items-center gap-1">
            <Input
              aria-label="Replace with"
              placeholder="Replace with"
              value={text}
              onValueChange={setText}
              className="h-7 w-48"
            />
            <Button variant="outline" size="sm" onClick={() => replaceFound(editor, text)}>
              Replace
            </Button>
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                const count = replaceAll(editor, text)
                toast.message(count === 1 ? '1 place replaced' : `${count} places replaced`)
              }}
            >
              All
            </Button>
          </div>
        )}
      </FindBar>
    </div>
  )
}
