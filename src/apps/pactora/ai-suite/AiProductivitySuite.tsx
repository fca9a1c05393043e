/*
 * Shows the AI tools for contract texts as a row of buttons above one card. The `tools` table
 * drives both, so a button and its panel share an id and can't get out of step. A single
 * `useContractAi` result is handed to all panels, and `activeId` only decides which of them is
 * visible.
 */
import {
  CircleCheck,
  FilePlus2,
  ListChecks,
  type LucideIcon,
  MessageSquareText,
  PencilRuler,
  ScrollText,
} from 'lucide-react'
import { type ComponentType, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Separator } from '#core/ui/Separator.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { ContractSummaryPanel } from './ContractSummaryPanel.tsx'
import { ObligationExtractionPanel } from './ObligationExtractionPanel.tsx'
import { PlainLanguagePanel } from './PlainLanguagePanel.tsx'
import { RedlineSuggestionsPanel } from './RedlineSuggestionsPanel.tsx'
import { TemplateGeneratorPanel } from './TemplateGeneratorPanel.tsx'
import { type ContractAi, useContractAi } from './useContractAi.ts'

interface Tool {
  id: string
  title: string
  description: string
  icon: LucideIcon
  /**
   * Capitalised because JSX takes a lower-case tag for an HTML element; `icon` is renamed to
   * `Icon` below for the same reason. Every panel has to do with `ai` as its only prop.
   */
  Panel: ComponentType<{ ai: ContractAi }>
}

/**
 * The order here is the order of the buttons. Another tool needs only an entry, though the widest
 * grid is laid out for five columns.
 */
const tools: Tool[] = [
  {
    id: 'summarize',
    title: 'Contract summary',
    description: 'What it says, and for how long',
    icon: ScrollText,
    Panel: ContractSummaryPanel,
  },
  {
    id: 'obligations',
    title: 'Obligations',
    description: 'Who has to do what by when',
    icon: ListChecks,
    Panel: ObligationExtractionPanel,
  },
  {
    id: 'plain-language',
    title: 'Plain language',
    description: 'What a text means',
    icon: MessageSquareText,
    Panel: PlainLanguagePanel,
  },
  {
    id: 'redline',
    title: 'Redlines',
    description: 'What to change, and why',
    icon: PencilRuler,
    Panel: RedlineSuggestionsPanel,
  },
  {
    id: 'template',
    title: 'Template',
    description: 'A first text to work on',
    icon: FilePlus2,
    Panel: TemplateGeneratorPanel,
  },
]

/** Five tools for texts that are pasted in. What one has found stays while another is in front: it was paid for. */
export default function AiProductivitySuite() {
  // Called once here instead of in each panel, so the "Processing…" badge follows the shared
  // `isAnalyzing` and can show even when the tool that was started is no longer in front.
  const ai = useContractAi()
  // Has to be the id of an entry in `tools`. The first one is written out by hand, so renaming
  // 'summarize' in the table means changing it here as well.
  const [activeId, setActiveId] = useState('summarize')
  // The `!` holds because `activeId` starts as a known id and is only ever set from the entries of
  // `tools`. With an unknown id, reading `active.title` would throw.
  const active = tools.find(({ id }) => id === activeId)!
  // All panels are rendered at all times, and the inactive ones merely carry `hidden`. Rendering
  // only the active one would unmount the others and drop their local state, such as anything
  // typed into them. The price is that every panel's hooks and effects run from the start, whether
  // or not it is ever opened.
  return (
    <>
      <p className="text-muted-foreground">
        AI-powered tools for contract analysis, summarization, and drafting
      </p>
      <AiNotice />
      <div className="grid grid-cols-1 gap-2 @md/view:grid-cols-2 @4xl/view:grid-cols-5">
        {tools.map(({ id, title, description, icon: Icon }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === activeId}
            onClick={() => setActiveId(id)}
            className={cn(
              'flex items-start gap-2.5 rounded-lg border bg-card p-3 text-left transition-colors hover:border-input',
              id === activeId && 'border-primary bg-primary-tint hover:border-primary',
            )}
          >
            <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-1.5 font-medium">
                {title}
                {id === activeId && <CircleCheck aria-hidden className="size-3.5 text-primary" />}
              </span>
              <span className="block text-muted-foreground text-xs">{description}</span>
            </span>
          </button>
        ))}
      </div>
      <Card className="min-h-75">
        <div className="flex items-center justify-between">
          <h2 className="font-semibold">{active.title}</h2>
          {ai.isAnalyzing && (
            <Badge>
              <Spinner className="size-3" /> Processing…
            </Badge>
          )}
        </div>
        <Separator className="my-3" />
        {tools.map(({ id, Panel }) => (
          <div key={id} hidden={id !== activeId}>
            <Panel ai={ai} />
          </div>
        ))}
      </Card>
    </>
  )
}
