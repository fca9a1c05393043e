/*
 * Asks the model for better wording of a pasted clause and shows each suggestion as struck-out old
 * text, new text and a reason. The clause type and the risk tolerance are chosen above the text,
 * kept here as state and sent along with it. Only the latest successful answer is held.
 */
import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Select } from '#core/ui/Select.tsx'
import { AskForm, Found } from './AskForm.tsx'
import type { ContractAnswers } from './contractAi.ts'
import type { ContractAi } from './useContractAi.ts'

/**
 * The value is what goes into the request as clauseType; the label is only for the reader. The
 * state below starts at 'general', so that value has to stay among the options.
 */
const clauseTypes = [
  { value: 'general', label: 'General' },
  { value: 'indemnification', label: 'Indemnification' },
  { value: 'limitation_of_liability', label: 'Limitation of Liability' },
  { value: 'confidentiality', label: 'Confidentiality' },
  { value: 'termination', label: 'Termination' },
  { value: 'ip_rights', label: 'IP Rights' },
]
/**
 * As with the clause types, the starting state names one of these values, here 'medium'.
 */
const tolerances = [
  { value: 'low', label: 'Low Risk' },
  { value: 'medium', label: 'Medium Risk' },
  { value: 'high', label: 'High Risk' },
]
/**
 * Keyed by plain string, so the compiler doesn't insist on a tone for each severity: one that
 * isn't listed looks up to undefined, and Badge is then given no tone. A severity added to
 * ContractAnswers needs its entry here by hand.
 */
const tones: Record<string, Tone> = {
  critical: 'destructive',
  important: 'warning',
  minor: 'primary',
}

export function RedlineSuggestionsPanel({ ai }: { ai: ContractAi }) {
  const [clauseType, setClauseType] = useState('general')
  const [riskTolerance, setTolerance] = useState('medium')
  const [result, setResult] = useState<ContractAnswers['redline_suggestions']>()
  return (
    <div className="flex flex-col gap-4">
      <AskForm
        placeholder="Paste clause text for redline suggestions…"
        button="Get Redline Suggestions"
        missing="Please paste clause text"
        isBusy={ai.isAnalyzing}
        onAsk={async (body) => {
          // Both choices are read when the form is submitted. Changing one afterwards asks nothing
          // by itself and leaves the suggestions on screen as they are.
          const found = await ai.getRedlineSuggestions({ body, clauseType, riskTolerance })
          if (found) setResult(found)
        }}
      >
        <div className="flex flex-wrap gap-2">
          <Select
            aria-label="Clause type"
            className="w-52"
            options={clauseTypes}
            value={clauseType}
            onValueChange={setClauseType}
          />
          <Select
            aria-label="Risk tolerance"
            className="w-40"
            options={tolerances}
            value={riskTolerance}
            onValueChange={setTolerance}
          />
        </div>
      </AskForm>
      {result && (
        <>
          <Found title="Overall Assessment">{result.overall_assessment}</Found>
          {result.suggestions.map(({ severity, original_text, suggested_text, reason }) => (
            <section key={original_text} className="flex flex-col gap-1.5 rounded-lg border p-3">
              <Badge tone={tones[severity]} className="self-start">
                {severity}
              </Badge>
              <del className="text-destructive">{original_text}</del>
              <ins className="text-success no-underline">{suggested_text}</ins>
              <em className="text-muted-foreground">{reason}</em>
            </section>
          ))}
        </>
      )}
    </div>
  )
}
