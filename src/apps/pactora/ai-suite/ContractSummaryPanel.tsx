/*
 * Takes a pasted contract and an optional title, asks the model for a summary and shows the answer
 * below the form. AskForm holds the pasted text and hands it up on submit, while the title and the
 * latest answer are kept here. The busy state comes from the ai object, which also tells the
 * reader about failures, so the panel has only an answer or undefined to deal with.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Input } from '#core/ui/Input.tsx'
import { AskForm, Found, FoundList } from './AskForm.tsx'
import type { ContractAnswers } from './contractAi.ts'
import type { ContractAi } from './useContractAi.ts'

export function ContractSummaryPanel({ ai }: { ai: ContractAi }) {
  const [title, setTitle] = useState('')
  const [result, setResult] = useState<ContractAnswers['summarize_contract']>()
  return (
    <div className="flex flex-col gap-4">
      <AskForm
        placeholder="Paste contract text here…"
        button="Summarize"
        missing="Please paste contract text"
        isBusy={ai.isAnalyzing}
        onAsk={async (content) => {
          // A title of blanks trims to an empty string, which ask in useContractAi drops from the
          // payload. The content goes out untrimmed, because AskForm trims it only to test for
          // emptiness.
          const found = await ai.summarizeContract({ title: title.trim(), content })
          // A failed or stopped request gives undefined, and the last summary then stays on
          // screen.
          if (found) setResult(found)
        }}
      >
        <Input
          aria-label="Contract title (optional)"
          placeholder="Contract title (optional)"
          value={title}
          onValueChange={setTitle}
        />
      </AskForm>
      {result && (
        <>
          <Found title="Executive Summary">{result.summary}</Found>
          {result.key_terms.length > 0 && (
            <Found title="Key Terms">
              <ul className="flex flex-col gap-1.5">
                {result.key_terms.map(({ term, detail }) => (
                  <li key={term} className="flex items-start gap-2">
                    <Badge>{term}</Badge>
                    <span className="min-w-0">{detail}</span>
                  </li>
                ))}
              </ul>
            </Found>
          )}
          <FoundList title="Risk Areas" items={result.risk_areas} />
          <div className="flex flex-wrap gap-1.5">
            {result.parties_involved.map((party) => (
              <Badge key={party} tone="outline">
                {party}
              </Badge>
            ))}
          </div>
          {result.duration && <p>Duration: {result.duration}</p>}
        </>
      )}
    </div>
  )
}
