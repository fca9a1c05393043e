import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { SendHorizontal, Square } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type WritingAction, writingActions } from '#lib/documents/writingActions.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { AiWritingResult } from './AiWritingResult.tsx'

interface Asked {
  action?: WritingAction
  instruction?: string
  label: string
  text: string
}

const variableWords = (node: { type: string; attrs?: Record<string, unknown> }) =>
  node.type === 'variable' ? `{{${node.attrs?.variableName}}}` : undefined

/** The selected text, or else the block at the cursor, and where it stands. */
function passageAt({ state }: Editor) {
  const { selection, doc } = state
  const { $from, from, to, empty } = selection
  const place = empty ? { from: $from.start(), to: $from.end() } : { from, to }
  const content = doc.slice(place.from, place.to).content.toJSON() as RichDocument['content']
  const isInLine = content?.[0]?.type === 'text' || content?.[0]?.type === 'variable'
  const document = {
    type: 'doc',
    content: isInLine ? [{ type: 'paragraph', content }] : (content ?? []),
  }
  return { ...place, text: toMarkdown(document, { wordsOf: variableWords }).trim() }
}

/** A model's help with the selected text. What it writes is only taken over on purpose. */
export default function AiWritingPanel() {
  const { document, editor, isEditable } = useOpenDocument()
  const isReady = useAiReady()
  const [instruction, setInstruction] = useState('')
  const [asked, setAsked] = useState<Asked>()
  const place = useRef<{ from: number; to: number }>(undefined)
  const hasSelection = useEditorState({
    editor: editor ?? null,
    selector: ({ editor: current }) => current?.state.selection.empty === false,
  })
  const { isRunning, result, error, run, stop } = useAiCall(
    ({ label: _, ...question }: Asked, signal) =>
      callFunction('scrivana-write', { ...question, workspaceId: document.workspace_id }, signal),
  )

  // The place moves with what is written before it meanwhile.
  useEffect(() => {
    if (!editor) return
    const follow = ({ transaction }: { transaction: Editor['state']['tr'] }) => {
      if (!place.current || !transaction.docChanged) return
      const { from, to } = place.current
      place.current = {
        from: transaction.mapping.map(from, 1),
        to: transaction.mapping.map(to, -1),
      }
    }
    editor.on('transaction', follow)
    return () => {
      editor.off('transaction', follow)
    }
  }, [editor])

  const ask = (question: Omit<Asked, 'text'>) => {
    if (!editor) return
    const { text, ...found } = passageAt(editor)
    if (!text && question.action) {
      toast.info('Select some text first')
      return
    }
    place.current = found
    setAsked({ ...question, text })
    void run({ ...question, text })
  }
  const askOwn = () => {
    const words = instruction.trim()
    if (words) ask({ instruction: words, label: words.slice(0, 40) })
  }
  const discard = () => {
    stop()
    setAsked(undefined)
  }
  const take = (isInstead: boolean) => {
    if (!editor || !place.current || !result) return
    const { content = [] } = withVariables(fromMarkdown(result.text))
    const { from, to } = place.current
    const { doc } = editor.state
    const isOneLine = content.length === 1 && content[0]?.type === 'paragraph'
    const isWithin = doc.resolve(from).sameParent(doc.resolve(to))
    const end = doc.resolve(to)
    const writing = editor.chain().focus()
    if (!isInstead) writing.insertContentAt(end.depth > 0 ? end.after(1) : to, content)
    else if (isOneLine && isWithin) writing.insertContentAt({ from, to }, content[0]?.content ?? [])
    else writing.insertContentAt({ from, to }, content)
    writing.run()
    discard()
  }

  if (!isEditable || !editor) {
    return <Notice>The text can be worked on while the document is open for editing.</Notice>
  }
  return (
    <div className="flex flex-col gap-3">
      <AiNotice error={error} onRetry={asked && (() => run(asked))}>
        Everything else in this document works without it.
      </AiNotice>
      <fieldset
        disabled={!isReady || isRunning}
        className="flex flex-col gap-3 disabled:opacity-60"
      >
        <p className="text-muted-foreground text-xs">
          {hasSelection ? 'For the selected text' : 'For the paragraph at the cursor'}
        </p>
        <div className="flex flex-col">
          {Object.entries(writingActions).map(([action, label]) => (
            <button
              key={action}
              type="button"
              onClick={() => ask({ action: action as WritingAction, label })}
              className="rounded-md px-2 py-1.5 text-left enabled:hover:bg-accent"
            >
              {label}
            </button>
          ))}
        </div>
        <form
          className="flex items-end gap-1"
          onSubmit={(event) => {
            event.preventDefault()
            askOwn()
          }}
        >
          <div className="min-w-0 flex-1">
            <Textarea
              aria-label="Your own request"
              placeholder="Or say what you want..."
              value={instruction}
              onChange={({ target }) => setInstruction(target.value)}
              onKeyDown={(event) => {
                if (event.key !== 'Enter' || event.shiftKey) return
                event.preventDefault()
                askOwn()
              }}
            />
          </div>
          <IconButton
            icon={SendHorizontal}
            label="Ask"
            type="submit"
            disabled={!instruction.trim()}
          />
        </form>
      </fieldset>
      {asked && (isRunning || (result && !error)) && (
        <AiWritingResult
          displayContent={isRunning ? '' : (result?.text ?? '')}
          isLoading={isRunning}
          activeAction={asked.label}
          onReplace={() => take(true)}
          onInsertBelow={() => take(false)}
          onCopy={() => {
            void navigator.clipboard.writeText(result?.text ?? '')
            toast.success('Copied')
          }}
          onRetry={() => void run(asked)}
          onDiscard={discard}
        />
      )}
      {isRunning && (
        <Button variant="outline" size="sm" onClick={discard}>
          <Square aria-hidden /> Stop
        </Button>
      )}
    </div>
  )
}
