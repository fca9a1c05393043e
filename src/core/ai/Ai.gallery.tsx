import { QueryClientProvider } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { AnswerLine } from '#lib/assistant.ts'
import { BackendError } from '../data/errors.ts'
import { queryClient } from '../data/queries.ts'
import { AiButton } from './AiButton.tsx'
import { AiNotice } from './AiNotice.tsx'
import { AnswerText } from './AnswerText.tsx'
import { FieldAnswer } from './FieldAnswer.tsx'
import { noAnswer, readAnswer } from './readAnswer.ts'
import { useAiCall } from './useAiCall.ts'

const failures = [
  new BackendError('model_unavailable', ''),
  new BackendError(
    'cap_exceeded',
    "You've used the full $20.00 monthly AI budget for this workspace.",
  ),
  new BackendError('throttled', 'The AI service is busy. Wait a moment and try again.'),
]

const sample = `## The lease

It runs until **31 March 2029**, and ends by itself.

| Due | Amount |
| --- | --- |
| Rent, monthly | 4,200 € |
| Deposit, once | 12,600 € |

- Notice: six months, in writing
- Subletting: with consent, see \`7.2\``

const pause = (length: number) => new Promise((done) => setTimeout(done, length))

/** What `openFunction` gives for a function that streams its answer. */
function written(signal: AbortSignal): Response {
  const encoder = new TextEncoder()
  const body = new ReadableStream({
    async start(stream) {
      const send = (line: AnswerLine) => stream.enqueue(encoder.encode(`${JSON.stringify(line)}\n`))
      for (const text of sample.match(/\S+\s*/g) ?? []) {
        if (signal.aborted) return stream.error(new Error('Stopped'))
        send({ type: 'text', text })
        await pause(60)
      }
      send({ type: 'end' })
      stream.close()
    },
  })
  return new Response(body)
}

/** What a model writes for a plain field is shown first, and takes the place of what it has read alone. */
function FieldExample() {
  const [text, setText] = useState('We has recieved the tiles.')
  const field = useRef<HTMLTextAreaElement>(null)
  const mending = useAiCall(async (read: string, signal) => {
    await pause(2000)
    signal.throwIfAborted()
    return read.replace('has recieved', 'have received')
  })
  return (
    <div className="flex flex-col gap-2">
      <textarea
        ref={field}
        aria-label="Note"
        value={text}
        onChange={({ target }) => setText(target.value)}
        className="rounded-md border bg-field px-2.5 py-2"
      />
      <AiButton
        variant="outline"
        className="self-start"
        call={mending}
        onClick={() => mending.run(text)}
      >
        Mend it
      </AiButton>
      <AiNotice call={mending} />
      {mending.result && (
        <FieldAnswer
          field={field}
          read={mending.asked ?? ''}
          answer={mending.result}
          onClose={mending.discard}
        />
      )}
    </div>
  )
}

/** For every screen on which a model works: one notice for what keeps it from helping, and an answer that can be stopped. */
export default function Ai() {
  const [answer, setAnswer] = useState(noAnswer)
  const reading = useAiCall((_: undefined, signal) => readAnswer(written(signal), setAnswer))
  return (
    <div className="flex max-w-2xl flex-col gap-3">
      <QueryClientProvider client={queryClient}>
        {failures.map((error) => (
          <AiNotice key={error.kind} error={error} onRetry={() => {}}>
            Go on by hand.
          </AiNotice>
        ))}
        <AiButton call={reading} onClick={() => reading.run(undefined)} className="self-start">
          Read the lease
        </AiButton>
        <AnswerText text={answer.text} isStreaming={reading.isRunning} />
        <FieldExample />
      </QueryClientProvider>
    </div>
  )
}
