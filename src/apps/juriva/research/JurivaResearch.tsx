/*
 * Shows the questions asked in this workspace with their answers, and a form for the next one.
 * `send` starts `ask` through `useAiCall`; the finished exchange goes into the `exchanges` list,
 * from which the page draws it. That list lives outside the component, so answers are still there
 * when the reader comes back. The form and the Enter key both go through `send`, which holds the
 * checks.
 */
import { ScanSearch, Search, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { MatterInput } from '../parts/MatterInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { ask, exchanges } from './ask.ts'
import { ResearchAnswer } from './ResearchAnswer.tsx'

/** Questions to the practice's own sources. Each part of an answer says where it stands. */
export default function JurivaResearch() {
  const { scopeId, isSample } = useJuriva()
  // Decides between an answer by the model and a plain word search, and names the button to match.
  // The samples say "Ask" either way, because `ask` answers them without a model.
  const hasModel = useAiReady()
  const asked = exchanges.useItems(scopeId)
  const [text, setText] = useState('')
  // Empty means no matter, and `ask` then leaves the field out of the request.
  const [matterId, setMatterId] = useState('')
  // The scope comes from the question as it was sent, so a late answer lands in the workspace
  // where it was asked. The field is emptied only if it still holds that question: whoever has
  // typed on in the meantime keeps the text.
  const call = useAiCall(ask, (exchange, { scopeId: scope }) => {
    exchanges.add(scope, exchange)
    setText((now) => (now.trim() === exchange.question ? '' : now))
  })
  const end = useRef<HTMLDivElement>(null)
  const count = asked.length
  // Runs when the number of exchanges changes, and on arrival if there are some already, so the
  // newest answer is in view.
  useEffect(() => {
    if (count > 0) end.current?.scrollIntoView({ block: 'end' })
  }, [count])
  // Does nothing for blank text, without a workspace or during a running call. The text stays in
  // the field until an answer arrives, so a failed or stopped question can be sent again.
  const send = () => {
    const question = text.trim()
    if (question && scopeId && !call.isRunning) {
      call.run({ scopeId, text: question, matterId, hasModel })
    }
  }
  return (
    <div className="flex h-full min-h-0 flex-col gap-3 p-4">
      <PracticeMark />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-3xl flex-col gap-6 pb-4">
          {count === 0 && !call.isRunning && (
            <EmptyState
              icon={ScanSearch}
              title="Ask your sources"
              description="The answer comes from your precedents, your citations and the papers of one matter. Each part of it opens where it stands."
            />
          )}
          {asked.map(({ id, question, answer }) => (
            <article key={id} className="flex flex-col gap-3">
              <div className="flex items-start gap-2 self-end">
                <h2 className="wrap-anywhere max-w-xl whitespace-pre-wrap rounded-lg bg-primary-tint px-3 py-2">
                  {question}
                </h2>
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label="Remove this question"
                  onClick={() => exchanges.remove(scopeId ?? '', id)}
                />
              </div>
              <ResearchAnswer answer={answer} />
            </article>
          ))}
          {call.isRunning && (
            <p className="flex items-center gap-2 text-muted-foreground">
              <Spinner /> Reading your sources
            </p>
          )}
          <AiNotice call={call} />
          <div ref={end} />
        </div>
      </div>
      <form
        className="mx-auto flex w-full max-w-3xl shrink-0 flex-col gap-2"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew, which
          // empties `exchanges`.
          event.preventDefault()
          send()
        }}
      >
        <Textarea
          aria-label="Your question"
          placeholder="Does a pandemic excuse a late delivery?"
          value={text}
          maxLength={10_000}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={(event) => {
            // Shift and Enter make a new line. During composition, as in Japanese input, Enter
            // confirms the characters and must not send them.
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
            // Keeps Enter from also putting a line break into the field.
            event.preventDefault()
            send()
          }}
        />
        <div className="flex flex-wrap items-center gap-2">
          {!isSample && (
            <MatterInput
              aria-label="Matter whose papers are read as well"
              className="min-w-52 max-w-72 flex-1"
              none="No matter’s papers"
              value={matterId}
              onValueChange={setMatterId}
            />
          )}
          {call.isRunning ? (
            <Button type="button" variant="outline" className="ml-auto" onClick={call.stop}>
              Stop
            </Button>
          ) : (
            <Button type="submit" className="ml-auto" disabled={!text.trim() || !scopeId}>
              <Search aria-hidden /> {hasModel || isSample ? 'Ask' : 'Search'}
            </Button>
          )}
        </div>
      </form>
    </div>
  )
}
