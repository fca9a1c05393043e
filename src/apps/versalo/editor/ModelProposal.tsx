/*
 * Asks the model to translate one segment and shows the answer as a proposal to click. The call's
 * state is not kept here: the owner holds it, starts it through onAsk and passes it in as call.
 * The answer carries the id of its segment, and the panel compares that with the segment in front
 * before it shows anything.
 */
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import type { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { callFunction } from '#core/data/functions.ts'
import type { LanguagesOf } from '../memory/useMatches.ts'
import type { Segment } from '../records/segments.ts'
import type { TermMatch } from '../terms/findTerms.ts'

interface Asked extends LanguagesOf {
  segment: Segment
  terms: readonly TermMatch[]
}

/** One translation by the model, in the words of the glossary. */
export async function askForTranslation(
  { segment, terms, source, target }: Asked,
  signal: AbortSignal,
) {
  const { id, source_text, context_before, context_after } = segment
  // Sent as a list of one, so the answer is a list too. Glossary terms that are forbidden or have
  // no target are dropped first, since they give the model no word to use.
  const { translations } = await callFunction(
    'versalo-translate',
    {
      segments: [{ id, source_text, context_before, context_after }],
      sourceLang: source,
      targetLang: target,
      glossaryTerms: terms
        .filter(({ term }) => !term.is_forbidden && term.target_term)
        .map(({ term }) => ({ source: term.source_term, target: term.target_term })),
    },
    signal,
  )
  // With an empty answer list the text is undefined while the id is still there. ModelProposal
  // needs that difference: a result without text brings the notice, no result brings just the
  // button.
  return { id, text: translations[0]?.translation }
}

export type ModelCall = ReturnType<
  typeof useAiCall<Asked, Awaited<ReturnType<typeof askForTranslation>>>
>

interface ModelProposalProps {
  segmentId: string
  call: ModelCall
  onAsk: () => void
  onApply: (text: string) => void
}

export function ModelProposal({ segmentId, call, onAsk, onApply }: ModelProposalProps) {
  const isReady = useAiReady()
  // An answer for segment A that arrives while B is in front counts as none, so it cannot be
  // applied to the wrong segment.
  const result = call.result?.id === segmentId ? call.result : undefined
  return (
    <section className="flex flex-col items-start gap-1.5">
      <h2 className="font-medium">Machine Translation</h2>
      {result?.text ? (
        <button
          type="button"
          title="Apply MT"
          onClick={() => onApply(result.text!)}
          className="w-full rounded-md border px-2 py-1.5 text-left hover:bg-accent"
        >
          {result.text}
          <span className="block text-muted-foreground text-xs">
            AI suggestion • click to apply
          </span>
        </button>
      ) : (
        <>
          {result && (
            <p className="text-muted-foreground">
              The model lost a tag or placeholder, so its translation was left out.
            </p>
          )}
          <AiButton call={call} size="sm" variant="outline" onClick={onAsk}>
            Get AI suggestion
          </AiButton>
        </>
      )}
      {isReady ? <AiNotice call={call} /> : <AiNotice />}
    </section>
  )
}
