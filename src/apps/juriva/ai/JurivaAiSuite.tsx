import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Textarea } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { DocumentInput } from '../parts/DocumentInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { recentDocuments } from '../records/documents.ts'
import { type AiTool, aiTools, toolOf } from './aiTools.ts'
import { JurivaAiHistoryItem } from './JurivaAiHistoryItem.tsx'
import { RunAnswer } from './RunAnswer.tsx'
import { type LegalAiRun, runs } from './runs.ts'

/** With which tool each of the three places begins. */
const first: Record<string, AiTool['id']> = {
  'ai-draft': 'draft_clause',
  'ai-review': 'review_risks',
}

interface Asked {
  tool: AiTool
  workspaceId: string
  input: string
  documentId: string
}

async function runTool({ tool, documentId, ...asked }: Asked, signal: AbortSignal) {
  const answer = await callFunction(
    'juriva-ai',
    { action: 'tool', tool: tool.id, ...asked, ...(documentId && { documentId }) },
    signal,
  )
  return answer as { text: string; unverified: string[] }
}

/** Tools that draft and review. They go by what they are given, and say what they can't have from there. */
export default function JurivaAiSuite() {
  const { workspaceId = '', isSample, scopeId } = useJuriva()
  const { view } = useFrame()
  const [toolId, setToolId] = useState<string>(first[view] ?? aiTools[0]!.id)
  const [input, setInput] = useState('')
  const [documentId, setDocumentId] = useState('')
  const [shownId, setShownId] = useState<string>()
  const done = runs.useItems(workspaceId)
  const papers = recentDocuments.useList(scopeId).rows
  const tool = toolOf(toolId) ?? aiTools[0]!
  const call = useAiCall(runTool, (answer, asked) => {
    const paper = papers.find(({ id }) => id === asked.documentId)
    const run: LegalAiRun = {
      ...answer,
      id: crypto.randomUUID(),
      toolId: asked.tool.id,
      toolLabel: asked.tool.label,
      input: asked.input || (paper?.title ?? ''),
      matterId: paper?.matter_id ?? null,
      timestamp: new Date().toISOString(),
    }
    runs.add(asked.workspaceId, run)
    setShownId(run.id)
  })
  const shown = done.find(({ id }) => id === shownId)
  return (
    <div className="grid grid-cols-1 items-start gap-6 @4xl/view:grid-cols-[minmax(0,1fr)_20rem]">
      <div className="flex min-w-0 flex-col gap-4">
        <div className="grid @2xl/view:grid-cols-3 grid-cols-2 gap-2">
          {aiTools.map(({ id, label, hint, icon: Icon, bg, color }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === tool.id}
              onClick={() => setToolId(id)}
              className={cn(
                'flex items-start gap-2.5 rounded-lg border bg-card p-3 text-left hover:bg-accent',
                id === tool.id && 'ring-2 ring-primary',
              )}
            >
              <span className={cn('grid size-8 shrink-0 place-items-center rounded-md', bg, color)}>
                <Icon aria-hidden className="size-4" />
              </span>
              <span className="min-w-0">
                <span className="block font-medium">{label}</span>
                <span className="block text-muted-foreground text-xs">{hint}</span>
              </span>
            </button>
          ))}
        </div>
        <Card className="flex flex-col gap-3">
          <Textarea
            aria-label={tool.label}
            className="min-h-32"
            placeholder={tool.placeholder}
            maxLength={100_000}
            value={input}
            onChange={({ target }) => setInput(target.value)}
          />
          <div className="flex flex-wrap items-center gap-2">
            {!isSample && (
              <DocumentInput
                aria-label="Document to work on"
                className="min-w-52 max-w-80 flex-1"
                none="No document"
                value={documentId}
                onValueChange={setDocumentId}
              />
            )}
            <AiButton
              call={call}
              className="ml-auto"
              disabled={!input.trim() && !documentId}
              onClick={() => call.run({ tool, workspaceId, input: input.trim(), documentId })}
            >
              {tool.label}
            </AiButton>
          </div>
          <AiNotice />
          <AiNotice call={call} />
        </Card>
        {shown && <RunAnswer key={shown.id} run={shown} />}
      </div>
      <Section title="Answers so far">
        {done.length === 0 ? (
          <p className="text-muted-foreground">They stay here until you close the app.</p>
        ) : (
          <ul className="flex flex-col gap-2">
            {done.toReversed().map((run) => (
              <JurivaAiHistoryItem
                key={run.id}
                run={run}
                onOpen={({ id }) => setShownId(id)}
                onRemove={(id) => runs.remove(workspaceId, id)}
              />
            ))}
          </ul>
        )}
      </Section>
    </div>
  )
}
