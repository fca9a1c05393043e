/*
 * Has a contract reviewed by the model as soon as the dialog opens, shows the answer and keeps
 * what somebody confirms. The answer lands in `found`, and the positions of the ticked obligations
 * in `chosen`. Submitting writes the summary to the contract first and then inserts one obligation
 * for each tick. Until there is an answer, a spinner shows and the form can't be submitted.
 */
import { useEffect, useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { readDay } from '#lib/day.ts'
import type { ContractAnswers } from '../ai-suite/contractAi.ts'
import { ObligationFacts } from '../ai-suite/FoundObligations.tsx'
import { useContractAi } from '../ai-suite/useContractAi.ts'
import { RiskScoreRing } from '../clauses/RiskScoreRing.tsx'
import type { Contract } from '../records/contracts.ts'

interface ReviewDialogProps {
  contract: Contract
  onClose: () => void
}

/** Has the model read a contract. Its risk is on record at once; the rest is kept when somebody has looked at it. */
export function ReviewDialog({ contract, onClose }: ReviewDialogProps) {
  const ai = useContractAi()
  const [found, setFound] = useState<ContractAnswers['review_contract']>()
  // Holds positions in `found.obligations`, not ids, because the found obligations have no row
  // yet. The positions stay right as long as that list isn't reordered or filtered in place.
  const [chosen, setChosen] = useState<ReadonlySet<number>>(new Set())
  // Kept in a ref, so the effect below can call it without listing `ai` or `onClose` as
  // dependencies. It stays the function of the first render, whatever props come later.
  const ask = useRef(async () => {
    const result = await ai.reviewContract(contract.id)
    // Without a result there is nothing to show, so the dialog closes itself.
    if (!result) return onClose()
    setFound(result)
    // Everything starts ticked: three obligations give the set 0, 1, 2, and the reader takes out
    // what shouldn't be kept.
    setChosen(new Set(result.obligations.keys()))
  })
  const wasAsked = useRef(false)
  useEffect(() => {
    // A question costs money: it is asked once, also where React shows this twice.
    if (wasAsked.current) return
    // Set before the question goes out, not after the answer, so a second run of the effect stops
    // even while the first is still waiting.
    wasAsked.current = true
    void ask.current()
  }, [])

  // The last `then` drops whatever `write` resolves to, so the form gets undefined and not a
  // result that it could take for mistakes.
  const keep = () =>
    write({
      run: async () => {
        if (!found) return
        const values = { ai_summary: found.summary }
        const changed = supabase.from('pactora_contracts').update(values).eq('id', contract.id)
        // An update that matches no row is no error by itself. Asking for exactly one changed row
        // makes that case come back as an error, which `dataOf` gets to see.
        dataOf(await changed.select('id').single())
        // The filter has to come first, while `i` still counts in the full list. With 0 and 2
        // ticked out of three, the first and the last become rows. A title is cut to 500
        // characters. A due date that `readDay` can't turn into a day becomes null, but its
        // wording stays in the description. The owner of the contract becomes the owner of each
        // obligation.
        const rows = found.obligations
          .filter((_, i) => chosen.has(i))
          .map(({ description, priority, due_date, due_date_text, obligated_party }) => ({
            workspace_id: contract.workspace_id,
            contract_id: contract.id,
            title: description.slice(0, 500),
            description: `${obligated_party}: ${due_date_text}`,
            priority,
            due_date: readDay(due_date ?? '') ?? null,
            owner_id: contract.owner_id,
            ai_extracted: true,
          }))
        // With nothing ticked, only the summary is kept, and no empty insert is sent.
        if (rows.length === 0) return
        dataOf(await supabase.from('pactora_obligations').insert(rows).select('id'))
      },
      changes: ['pactora_contracts', 'pactora_obligations'],
      success: 'Kept with the contract',
    }).then(() => undefined)

  return (
    <FormDialog
      size="lg"
      title="What the AI reads in this contract"
      description="Check it before you keep it: a model can be wrong."
      submitLabel="Keep"
      canSubmit={found !== undefined}
      className="flex flex-col items-stretch"
      onSubmit={keep}
      onClose={onClose}
    >
      {!found ? (
        <p className="flex items-center gap-2 py-8">
          <Spinner /> Reading the contract…
        </p>
      ) : (
        <>
          {found.is_outdated && (
            <Notice tone="warning">
              Somebody changed the contract while the AI read it. This is about the text before, and
              no risk is on record. Have it read again.
            </Notice>
          )}
          <div className="flex items-start gap-4">
            <RiskScoreRing size="lg" score={found.risk_score} />
            <div className="min-w-0">
              <p>{found.summary}</p>
              <p className="mt-2 text-muted-foreground">{found.explanation}</p>
            </div>
          </div>
          {found.obligations.length > 0 && (
            <fieldset className="flex flex-col gap-3">
              <legend className="mb-2 font-medium">Obligations to follow up</legend>
              {found.obligations.map((obligation, i) => (
                <Checkbox
                  key={obligation.description}
                  label={<ObligationFacts obligation={obligation} />}
                  checked={chosen.has(i)}
                  onCheckedChange={(isOn) => {
                    // A copy, since React compares sets by reference: changing the held one in
                    // place would not render the checkbox anew.
                    const next = new Set(chosen)
                    if (isOn) next.add(i)
                    else next.delete(i)
                    setChosen(next)
                  }}
                />
              ))}
            </fieldset>
          )}
        </>
      )}
    </FormDialog>
  )
}
