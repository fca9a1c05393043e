import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { AiMark } from '../chat/AiMark.tsx'

interface SharedChat {
  title: string
  messages: { id: string; role: 'user' | 'assistant'; text: string }[]
}

/** A shared chat, for whoever has its link. */
export default function SharedChatView() {
  const { token } = useParams()
  const [chat, setChat] = useState<SharedChat>()
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setChat(await callOutside<SharedChat>('jotwell-shared-chat', { body: { token } }))
    } catch (error) {
      const isAnswer = error instanceof PortalHttpError
      setFailure({
        text: isAnswer ? error.message : 'Check your connection and try again.',
        isFinal: isAnswer && error.status < 500,
      })
    }
  }, [token])
  useEffect(() => void load(), [load])
  useEffect(() => {
    document.title = chat?.title || 'Shared chat'
  }, [chat])

  if (failure) {
    return (
      <OutsideMessage title="This chat can’t be shown" onRetry={failure.isFinal ? undefined : load}>
        {failure.text}
      </OutsideMessage>
    )
  }
  if (!chat) {
    return (
      <div role="status" aria-label="Loading" className="mx-auto max-w-2xl space-y-4 px-5 py-16">
        <Skeleton className="h-10 w-2/3" />
        <Skeleton className="h-64 w-full" />
      </div>
    )
  }
  return (
    <main className="mx-auto flex max-w-2xl flex-col gap-6 px-5 py-12 sm:py-16">
      <h1 dir="auto" className="text-balance font-semibold text-3xl leading-tight tracking-tight">
        {chat.title || 'Untitled chat'}
      </h1>
      {chat.messages.map(({ id, role, text }) =>
        role === 'user' ? (
          <p
            key={id}
            dir="auto"
            className="max-w-[85%] self-end whitespace-pre-wrap break-words rounded-lg bg-primary-fill px-3 py-2 text-white"
          >
            {text}
          </p>
        ) : (
          <article key={id} className="flex flex-col gap-1.5">
            <p className="flex items-center gap-1.5 font-medium text-xs">
              <AiMark /> Jotwell AI
            </p>
            <AnswerText text={text} />
          </article>
        ),
      )}
    </main>
  )
}
