/*
 * Has the model rewrite pasted legal text in plain words and shows the summary with its key points
 * and warnings. The answer stays in this panel until the next successful one replaces it.
 * FoundList draws nothing for an empty list, so the summary may stand alone.
 */
import { useState } from 'react'
import { AskForm, Found, FoundList } from './AskForm.tsx'
import type { ContractAnswers } from './contractAi.ts'
import type { ContractAi } from './useContractAi.ts'

export function PlainLanguagePanel({ ai }: { ai: ContractAi }) {
  const [result, setResult] = useState<ContractAnswers['plain_language_summary']>()
  return (
    <div className="flex flex-col gap-4">
      <AskForm
        placeholder="Paste complex legal text here…"
        button="Simplify"
        missing="Please paste legal text"
        isBusy={ai.isAnalyzing}
        onAsk={async (text) => {
          const found = await ai.getPlainLanguageSummary(text)
          // undefined means that the request failed or was stopped, so the earlier answer is kept.
          if (found) setResult(found)
        }}
      />
      {result && (
        <>
          <Found title="In Plain English">{result.summary}</Found>
          <FoundList title="Key Points" items={result.key_points} />
          <FoundList title="Watch Out For" items={result.watch_out_for} />
        </>
      )}
    </div>
  )
}
