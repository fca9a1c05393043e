import { useParams } from 'react-router'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { AiMark } from '../chat/AiMark.tsx'

interface SharedChat {
  title: string
  messages: { id: string; role: 'user' | 'assistant'; text: string }[]
}

/** A shared chat, for whoever has its link. */
export default function SharedChatView() {
  const { token } = useParams()
  return (
    <SharedView<SharedChat>
      from="jotwell-shared-chat"
      link={{ token }}
      noun="chat"
      titleOf={(chat) => chat?.title || 'Shared chat'}
    >
      {(chat) => (
        <main className="mx-auto flex max-w-2xl flex-col gap-6 px-5 py-12 sm:py-16">
          <h1
            dir="auto"
            className="text-balance font-semibold text-3xl leading-tight tracking-tight"
          >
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
      )}
    </SharedView>
  )
}
