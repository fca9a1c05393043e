/*
 * Sends pasted contract text to the model and lists the obligations that come back, each drawn by
 * ObligationFacts. AskForm keeps the text, this panel keeps the latest list, and the ai object
 * brings the busy state and the notices on failure.
 */
import { useState } from 'react'
import { AskForm } from './AskForm.tsx'
import type { FoundObligation } from './contractAi.ts'
import { ObligationFacts } from './FoundObligations.tsx'
import type { ContractAi } from './useContractAi.ts'

export function ObligationExtractionPanel({ ai }: { ai: ContractAi }) {
  // Starts as an empty list, which shows neither heading nor list.
  const [found, setFound] = useState<FoundObligation[]>([])
  return (
    <div className="flex flex-col gap-4">
      <AskForm
        placeholder="Paste contract text to extract obligations…"
        button="Extract Obligations"
        missing="Please paste contract text"
        isBusy={ai.isAnalyzing}
        onAsk={async (content) => {
          const result = await ai.extractObligations({ content })
          // A new answer replaces the whole list, while undefined after a failure leaves the old
          // one standing.
          if (result) setFound(result.obligations)
        }}
      />
      {found.length > 0 && (
        <>
          <h3 className="font-medium">
            {found.length} Obligation{found.length === 1 ? '' : 's'} Found
          </h3>
          <ul className="flex flex-col gap-2">
            {found.map((obligation) => (
              <li key={obligation.description} className="rounded-lg border p-3">
                <ObligationFacts obligation={obligation} />
              </li>
            ))}
          </ul>
        </>
      )}
    </div>
  )
}
