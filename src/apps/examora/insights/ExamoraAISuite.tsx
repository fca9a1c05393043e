/*
 * Offers four AI tools behind one segmented control. The generator opens a dialog, while the other
 * three are panels that gather an input, run a call through useExamoraAI and print its text in a
 * shared result box. Each call object carries the result along with the input it was asked with,
 * and the panels read that input back instead of their current fields, which may have changed
 * since. Only the summarizer stores what comes back; the calibrator and the ranker just display
 * it.
 */
import { Copy, FileQuestion, Gauge, ListOrdered, ScrollText } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { useNotation } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAI } from '../parts/useExamoraAI.ts'
import { AssessmentSelect } from '../portal/AssessmentSelect.tsx'
import { GenerateDialog } from '../questions/AddManyDialogs.tsx'
import { candidates } from '../records/candidates.ts'
import { keepSummary, results } from '../records/results.ts'

/**
 * The keys drive everything: they form the Tool type, the options of the control and their order.
 * A new key shows up in the control at once, but needs its own branch in ExamoraAISuite to show
 * more than its description.
 */
const tools = {
  generator: {
    label: 'Question Generator',
    description: 'Generate MCQ, open-ended, or coding questions from a topic',
    icon: FileQuestion,
  },
  summarizer: {
    label: 'Result Summarizer',
    description: 'AI narrative summary of candidate performance',
    icon: ScrollText,
  },
  calibrator: {
    label: 'Difficulty Calibrator',
    description: 'Suggest difficulty adjustments based on response patterns',
    icon: Gauge,
  },
  ranker: {
    label: 'Candidate Ranker',
    description: 'Smart-rank candidates across multiple dimensions',
    icon: ListOrdered,
  },
} satisfies Record<string, { label: string; description: string; icon: Icon }>
type Tool = keyof typeof tools

/** Where a model thinks along. What it says is a proposal, and it learns no names. */
export default function ExamoraAISuite() {
  // A panel is mounted only while its tool is selected, so switching away and back starts its
  // local fields afresh.
  const [tool, setTool] = useState<Tool>('calibrator')
  // Kept here and not in the card, since the dialog is rendered beside the card and closes through
  // its own callback.
  const [isGenerating, setGenerating] = useState(false)
  return (
    <>
      <AiNotice />
      <SegmentedControl
        label="Tool"
        value={tool}
        onValueChange={setTool}
        options={(Object.keys(tools) as Tool[]).map((value) => ({
          value,
          label: tools[value].label,
        }))}
      />
      <Card className="flex flex-col items-start gap-4">
        <p className="text-muted-foreground">{tools[tool].description}</p>
        {tool === 'generator' && (
          <Button onClick={() => setGenerating(true)}>Choose a topic</Button>
        )}
        {tool === 'summarizer' && <Summarizer />}
        {tool === 'calibrator' && <Calibrator />}
        {tool === 'ranker' && <Ranker />}
      </Card>
      {isGenerating && <GenerateDialog onClose={() => setGenerating(false)} />}
    </>
  )
}

/**
 * Line breaks in the text are kept on screen, which the ranker relies on for its numbered list,
 * and the copy button takes exactly the same string.
 */
function ToolResult({ tool, text }: { tool: Tool; text: string }) {
  const { icon: Mark, label } = tools[tool]
  return (
    <section className="w-full rounded-md border p-4">
      <header className="mb-2 flex items-center gap-2">
        <Mark aria-hidden className="size-4 text-primary" />
        <h2 className="mr-auto font-medium">{label}</h2>
        <Button size="sm" variant="ghost" onClick={() => void copyText(text)}>
          <Copy aria-hidden /> Copy
        </Button>
      </header>
      <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
    </section>
  )
}

/**
 * Finds a result by search, asks for a summary of it and keeps that summary with the result.
 */
function Summarizer() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { shortMoment } = useNotation()
  const [search, setSearch] = useState('')
  // The id stays here even when a new search drops its row. The select then shows nothing and the
  // button is disabled, so a result that is out of sight cannot be sent; it counts again once its
  // row returns.
  const [chosen, setChosen] = useState('')
  // The summary is stored under the resultId of the request, not under the current choice, so
  // picking another result while the call runs cannot file the text with the wrong one. The save
  // is not awaited and the text shows regardless.
  const call = useExamoraAI('summarize_result', ({ text }, { resultId }) => {
    void keepSummary(resultId, text)
  })
  const { rows } = results.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['candidate_name', 'assessment_title'] },
  })
  // The button below the summary must open the result that was summed up, even if the select has
  // moved on.
  const asked = call.asked?.resultId
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SearchField label="Search results" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Result"
          className="w-72"
          placeholder={rows.length ? 'Choose a result' : 'No results found'}
          value={rows.some(({ id }) => id === chosen) ? chosen : ''}
          onValueChange={setChosen}
          options={rows.map((row) => ({
            value: row.id,
            label: `${row.candidate_name}: ${row.assessment_title}`,
            detail: shortMoment(row.completed_at),
          }))}
        />
        <AiButton
          call={call}
          disabled={!rows.some(({ id }) => id === chosen)}
          onClick={() => call.run({ resultId: chosen })}
        >
          Sum up
        </AiButton>
      </div>
      <AiNotice call={call} />
      {call.result && (
        <>
          <ToolResult tool="summarizer" text={call.result.text} />
          <Button variant="outline" size="sm" onClick={() => open(`results/${asked}`)}>
            Open the result
          </Button>
        </>
      )}
    </>
  )
}

/**
 * Sends one assessment id and shows the answer. No callback is passed, so this panel stores
 * nothing, and an empty id keeps the button disabled.
 */
function Calibrator() {
  const [assessment, setAssessment] = useState('')
  const call = useExamoraAI('calibrate')
  return (
    <>
      <div className="flex items-center gap-2">
        <AssessmentSelect value={assessment} onValueChange={setAssessment} />
        <AiButton
          call={call}
          disabled={!assessment}
          onClick={() => call.run({ assessmentId: assessment })}
        >
          Look at its questions
        </AiButton>
      </div>
      <AiNotice call={call} />
      {call.result && <ToolResult tool="calibrator" text={call.result.text} />}
    </>
  )
}

/**
 * Lets the model order the best scored candidates by a free wish, then puts names to the positions
 * it returns.
 */
function Ranker() {
  const { workspaceId } = useExamora()
  const [wish, setWish] = useState('')
  const call = useExamoraAI('rank')
  const { rows } = candidates.usePages(workspaceId, {
    sort: { column: 'average_score', direction: 'desc' },
  })
  // Candidates without an average are dropped before the cut, so they take up none of the 20
  // places: 25 loaded rows with 3 unscored send 20 ids. Fewer than two leave nothing to order, and
  // the button stays disabled.
  const scored = rows.filter(({ average_score }) => average_score !== null).slice(0, 20)
  // Stays undefined until a result is there, which keeps the result box hidden.
  const text = call.result?.order
    .map(({ person, reason }, i) => {
      // The model names people by their position in the list sent, counted from 1: person 3 is
      // candidateIds[2]. The list is read from the request because the scored rows may have
      // changed since then.
      const id = call.asked?.candidateIds[person - 1]
      // The request carries ids and the wish but no names, so the name is looked up in the loaded
      // rows; an id that is no longer among them reads as Somebody.
      const name = rows.find((row) => row.id === id)?.name ?? 'Somebody'
      return `${i + 1}. ${name}\n${reason}`
    })
    .join('\n\n')
  return (
    <>
      <Field label="What matters most" className="w-full">
        <Input
          maxLength={1000}
          placeholder="Careful with numbers, and writes clearly"
          value={wish}
          onValueChange={setWish}
        />
      </Field>
      <AiButton
        call={call}
        disabled={scored.length < 2}
        onClick={() => call.run({ candidateIds: scored.map(({ id }) => id), wish })}
      >
        Order the {scored.length} best by score
      </AiButton>
      <AiNotice call={call} />
      {text && <ToolResult tool="ranker" text={text} />}
    </>
  )
}
