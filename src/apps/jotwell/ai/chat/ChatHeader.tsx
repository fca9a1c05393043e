import type { ReactNode } from 'react'
import { useAiModels } from '#core/ai/useAiReady.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Select } from '#core/ui/Select.tsx'
import { modelLabel } from '#lib/ai/services.ts'
import { readText } from '#lib/read.ts'
import { AiMark } from './AiMark.tsx'

/** The model that someone has chosen for their chats; nothing while it is the usual one. */
export function useChosenModel() {
  const models = useAiModels()
  const [stored, setModel] = useStoredValue('jotwell.ai.model', (value) => readText(value, ''))
  return { models, model: models.includes(stored) ? stored : null, setModel }
}

interface ChatHeaderProps extends ReturnType<typeof useChosenModel> {
  title: ReactNode
  /** h1 where the chat is the whole screen. */
  heading?: 'h1' | 'h2'
  children: ReactNode
}

export const ChatHeader = ({
  title,
  heading: Heading = 'h2',
  models,
  model,
  setModel,
  children,
}: ChatHeaderProps) => (
  <header className="flex h-11 shrink-0 items-center gap-2 border-b pr-1.5 pl-3">
    <AiMark />
    <Heading className="min-w-0 flex-1 truncate font-medium">{title}</Heading>
    {models.length > 1 && (
      <Select
        size="sm"
        aria-label="Model"
        value={model ?? models[0]}
        onValueChange={setModel}
        options={models.map((value) => ({ value, label: modelLabel(value) }))}
        className="max-w-36"
      />
    )}
    {children}
  </header>
)
