/*
 * Shows a model's reading of the whole pipeline beside the button that asks for it. The call
 * itself comes from the desk and not from this panel, so the answer, the notice and the button all
 * follow the one `insights` object. A run gets the full list of deals, and whatever it returns
 * appears here as soon as the result carries text.
 */
import { Sparkles, X } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useDesk } from '../frame/desk.ts'
import { useDealFlowState } from '../records/dealFlow.ts'

/** Over the board: where deals get stuck, and which ones need a decision. */
export default function PipelineInsightsPanel() {
  // The deals serve only the button: it is disabled while there are none, and whoever may not edit
  // still reads the answer but gets no button.
  const { deals, canEdit } = useDealFlowState()
  // An empty text counts as no answer and leaves the hint in place, while the button's label
  // changes with any result.
  const { toggleInsights, insights } = useDesk()
  return (
    <aside
      aria-label="AI Insights"
      className="absolute right-0 bottom-0 z-10 flex max-h-full w-[380px] max-w-full animate-rise flex-col rounded-lg border bg-popover shadow-dialog"
    >
      <header className="flex items-center gap-2 border-b py-1.5 pr-1.5 pl-3">
        <Sparkles aria-hidden className="size-4 text-primary" />
        <h2 className="flex-1 font-medium">AI Insights</h2>
        <IconButton icon={X} label="Close insights" onClick={toggleInsights} />
      </header>
      <div className="flex min-h-0 flex-col items-start gap-3 overflow-y-auto p-3">
        {insights.result?.text ? (
          <AnswerText text={insights.result.text} />
        ) : (
          <p className="text-muted-foreground">
            Where deals get stuck, which ones need a decision, and what to do this week.
          </p>
        )}
        <AiNotice />
        <AiNotice call={insights} />
        {canEdit && (
          <AiButton
            size="sm"
            variant="outline"
            call={insights}
            disabled={deals.length === 0}
            onClick={() => insights.run(deals)}
          >
            {insights.result ? 'Read again' : 'Read the pipeline'}
          </AiButton>
        )}
      </div>
    </aside>
  )
}
