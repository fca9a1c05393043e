import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { SendHorizontal, Square } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import {
  type Passage,
  type PassageKit,
  type Place,
  readPassage,
  shownAnswer,
} from '#core/ai/passage.ts'
import { answerContent, insertBelow, putAnswer } from '#core/ai/putAnswer.ts'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { usePlace } from '#core/ai/usePlace.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type WritingAction, writingActions } from '#lib/documents/writingActions.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { AiWritingResult } from './AiWritingResult.tsx'

interface Asked {
  action?: WritingAction
  instruction?: string
  label: string
  passage: Passage
}

const kit: PassageKit = {
  read: (markdown) => withVariables(fromMarkdown(markdown)),
  wordsOf: ({ type, attrs }) => (type === 'variable' ? `{{${attrs?.variableName}}}` : undefined),
}

/** The selected text, or else the block at the cursor. */
function placeAt({ state }: Editor): Place {
  const { $from, from, to, empty } = state.selection
  return empty ? { from: $from.start(), to: $from.end() } : { from, to }
}

/** A model's help with the selected text. What it writes is only taken over on purpose. */
export default function AiWritingPanel() {
  const { document, editor, isEditable } = useOpenDocument()
  const isReady = useAiReady()
  const [instruction, setInstruction] = useState('')
  const [asked, setAsked] = useState<Asked>()
  const place = usePlace(editor)
  const hasSelection = useEditorState({
    editor: editor ?? null,
    selector: ({ editor: current }) => current?.state.selection.empty === false,
  })
  const { isRunning, result, error, run, stop } = useAiCall(
    ({ action, instruction: wish, passage }: Asked, signal) =>
      callFunction(
        'scrivana-write',
        { action, instruction: wish, text: passage.text, workspaceId: document.workspace_id },
        signal,
      ),
  )

  const ask = (question: Omit<Asked, 'passage'>, found = editor && placeAt(editor)) => {
    if (!editor || !found) return
    const passage = readPassage(editor, found, kit)
    if (!passage.text && question.action) {
      toast.info('Select some text first')
      return
    }
    place.current = found
    setAsked({ ...question, passage })
    void run({ ...question, passage })
  }
  /** With what the passage says by now. */
  const askAgain = () => asked && ask(asked, place.current)
  const askOwn = () => {
    const words = instruction.trim()
    if (words) ask({ instruction: words, label: words.slice(0, 40) })
  }
  const discard = () => {
    stop()
    setAsked(undefined)
  }
  const take = (isInstead: boolean) => {
    if (!editor || !place.current || !asked || !result) return
    const { passage, action } = asked
    // What continues a text stands below it, or the text would be lost.
    if (!isInstead || action === 'continue') {
      insertBelow(editor, place.current.to, answerContent(editor, passage, result.text, kit))
    } else if (!putAnswer(editor, place.current, passage, result.text, kit)) return
    discard()
  }

  if (!isEditable || !editor) {
    return <Notice>The text can be worked on while the document is open for editing.</Notice>
  }
  return (
    <div className="flex flex-col gap-3">
      <AiNotice error={error} onRetry={asked && askAgain}>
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
          displayContent={isRunning || !result ? '' : shownAnswer(result.text, asked.passage)}
          isLoading={isRunning}
          activeAction={asked.label}
          onReplace={() => take(true)}
          onInsertBelow={() => take(false)}
          onCopy={() => {
            void navigator.clipboard.writeText(shownAnswer(result?.text ?? '', asked.passage))
            toast.success('Copied')
          }}
          onRetry={askAgain}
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
