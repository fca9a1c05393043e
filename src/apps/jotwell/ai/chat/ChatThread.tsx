import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { cn } from '#core/ui/cn.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { readText } from '#lib/read.ts'
import { docText } from '#lib/richText/docText.ts'
import { liveDocumentOf } from '../../pages/liveDocument.ts'
import { useOpenEditor } from '../../pages/openEditor.ts'
import { AiErrorBanner } from '../AiErrorBanner.tsx'
import { insertAnswer } from '../changes/insertAnswer.ts'
import { expandPromptVariables } from '../prompts/expandPromptVariables.ts'
import { insertPrompt } from '../prompts/insertPrompt.ts'
import { PersonaMenu } from '../prompts/PersonaMenu.tsx'
import { PromptPicker } from '../prompts/PromptPicker.tsx'
import type { SavedPrompt } from '../prompts/savedPrompts.ts'
import { usePersonas } from '../prompts/usePersonas.ts'
import { AiSpendMeter } from '../usage/AiSpendMeter.tsx'
import { useAiSpend } from '../usage/useAiSpend.ts'
import { AiChatMessage } from './AiChatMessage.tsx'
import { ChatComposer } from './ChatComposer.tsx'
import { branchThread } from './conversations.ts'
import { ask, drafts, retry, stop } from './exchanges.ts'
import { MessageList } from './MessageList.tsx'
import { useChat } from './useChat.ts'
import { useToolHandlers } from './useToolHandlers.ts'

interface ChatThreadProps {
  threadId: string
  workspaceId: string
  /** The page that the chat belongs to; nothing for one of the whole workspace. */
  page?: { id: string; title: string }
  /** The model chosen above. */
  model: string | null
  /** Shown while nothing was said. */
  empty: ReactNode
  onOpenThread: (thread: { id: string; pageId: string | null }) => void
  className?: string
}

/** A chat with its messages, and the place to go on with it. Another one needs another `key`. */
export function ChatThread({
  threadId,
  workspaceId,
  page,
  model,
  empty,
  onOpenThread,
  className,
}: ChatThreadProps) {
  const isReady = useAiReady()
  const { currentWorkspace } = useWorkspace()
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const spend = useAiSpend(workspaceId)
  const { messages, stored, isRunning, error } = useChat(threadId)
  const openEditor = useOpenEditor()
  const editor = openEditor?.isEditable ? openEditor.editor : undefined
  // A chat of the workspace knows the page that is open, too.
  const pageId = page?.id ?? openEditor?.pageId

  const field = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useState(drafts.get(threadId)?.text ?? '')
  const [attachments, setAttachments] = useState(drafts.get(threadId)?.attachments ?? [])
  useEffect(() => {
    drafts.set(threadId, { text, attachments })
  }, [threadId, text, attachments])

  const personas = usePersonas(workspaceId)
  const [personaId, setPersonaId] = useStoredValue<string | null>(
    `jotwell.ai.persona.${workspaceId}`,
    (value) => readText(value, '') || null,
  )
  const persona = personas.personas.find(({ id }) => id === personaId)

  const selection = () => {
    const { from = 0, to = 0 } = openEditor?.editor.state.selection ?? {}
    return openEditor?.editor.state.doc.textBetween(from, to, '\n') ?? ''
  }
  const send = () => {
    const question = {
      workspaceId,
      scope: page ? ('page' as const) : ('workspace' as const),
      pageId,
      selection: selection().slice(0, 20_000),
      text: text.trim(),
      model: persona?.defaultModel ?? model,
      personaId: persona?.id,
      attachments,
    }
    setText('')
    setAttachments([])
    void ask(threadId, question)
  }

  const [isPicking, setPicking] = useState(false)
  const slashAt = useRef<number>(undefined)
  const insertSavedPrompt = (prompt: SavedPrompt) => {
    const document = pageId ? liveDocumentOf(pageId) : undefined
    const { text: expanded, missingVariables } = expandPromptVariables(prompt.body, {
      selection: selection(),
      pageTitle: page?.title,
      pageContent: document && docText(document).text.slice(0, 4000),
      workspaceName: currentWorkspace?.name,
    })
    if (missingVariables.length > 0) {
      toast.warning('Some variables had no value', {
        description: missingVariables.map((name) => `{{${name}}}`).join(', '),
      })
    }
    const composer = field.current
    const next = insertPrompt(text, expanded, {
      slashAt: slashAt.current,
      selection: composer
        ? { start: composer.selectionStart, end: composer.selectionEnd }
        : undefined,
    })
    slashAt.current = undefined
    setText(next.text)
    setPicking(false)
    // Once the field has taken the text, and the list has given the focus back.
    setTimeout(() => {
      composer?.focus()
      composer?.setSelectionRange(next.caret, next.caret)
    }, 50)
  }

  const insert = useCallback((answer: string) => editor && insertAnswer(editor, answer), [editor])
  const branch = useCallback(
    async (messageId: string) => {
      const id = await branchThread(messageId)
      onOpenThread({ id, pageId: page?.id ?? null })
    },
    [onOpenThread, page?.id],
  )
  const toolHandlers = useToolHandlers({ workspaceId, pageId, canEdit, editor })

  return (
    <div className={cn('flex min-h-0 flex-1 flex-col', className)}>
      <MessageList isRunning={isRunning} count={messages.length}>
        {stored.isError && !stored.data ? (
          <LoadFailure
            title="This chat could not be loaded."
            error={stored.error}
            onRetry={stored.refetch}
          />
        ) : (
          messages.length === 0 && !stored.isLoading && empty
        )}
        {messages.map((message) => (
          <AiChatMessage
            key={message.messageId}
            {...message}
            onInsert={editor && insert}
            onBranch={message.isStreaming ? undefined : branch}
            toolHandlers={toolHandlers}
          />
        ))}
      </MessageList>
      <div className="flex shrink-0 flex-col gap-2 px-3 pb-3">
        <AiNotice>Your pages work without it.</AiNotice>
        {error && <AiErrorBanner error={error} onRetry={() => retry(threadId)} />}
        <ChatComposer
          field={field}
          text={text}
          onTextChange={setText}
          attachments={attachments}
          onAttachmentsChange={setAttachments}
          isRunning={isRunning}
          disabled={!isReady}
          onSend={send}
          onStop={() => stop(threadId)}
          onSlash={(at) => {
            slashAt.current = at
            // After the slash is written, so that it can be replaced, or stay.
            setTimeout(() => setPicking(true))
          }}
          placeholder={page ? 'Ask about this page, or press / for prompts' : 'Ask anything…'}
        >
          <PromptPicker
            open={isPicking}
            onOpenChange={(next) => {
              // Whoever wanted nothing but a slash goes on writing.
              if (!next && slashAt.current !== undefined)
                setTimeout(() => field.current?.focus(), 50)
              if (!next) slashAt.current = undefined
              setPicking(next)
            }}
            workspaceId={workspaceId}
            draft={text === '/' ? '' : text}
            onPick={insertSavedPrompt}
          />
          <PersonaMenu list={personas} persona={persona} onChoose={setPersonaId} />
        </ChatComposer>
        <AiSpendMeter
          usage={spend.data}
          loading={spend.loading && !spend.data}
          error={spend.error}
          onRetry={spend.refresh}
        />
      </div>
    </div>
  )
}
