import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import type { ExtractionDebugInfo } from './debugInfo.ts'

const Fact = ({ label, children }: { label: string; children: string | number }) => (
  <div className="min-w-0">
    <dt className="text-muted-foreground text-xs">{label}</dt>
    <dd className="truncate" title={String(children)}>
      {children}
    </dd>
  </div>
)

function InstrumentSources({ instrument }: { instrument: ExtractionDebugInfo['instruments'][0] }) {
  const { index, label, fields } = instrument
  return (
    <Collapsible title={`#${index + 1} — ${label} · ${plural(fields.length, 'field')}`}>
      {fields.length === 0 ? (
        <p className="text-muted-foreground">
          No field-level source snippets returned by the model.
        </p>
      ) : (
        <ul className="flex flex-col gap-1.5">
          {fields.map(({ field, value, snippet, page }) => (
            <li key={field}>
              <p className="flex gap-2">
                <code className="shrink-0 text-xs leading-5">{field}</code>
                <span className="min-w-0 truncate" title={value}>
                  = {value ?? '—'}
                </span>
                {page !== undefined && (
                  <span className="shrink-0 text-muted-foreground">p.{page}</span>
                )}
              </p>
              {snippet && <p className="text-muted-foreground text-xs">{snippet}</p>}
            </li>
          ))}
        </ul>
      )}
    </Collapsible>
  )
}

function FileInternals({ info }: { info: ExtractionDebugInfo }) {
  const [showsText, setShowsText] = useState(false)
  const length = writeFigure(info.cleanedTextLength)
  return (
    <Collapsible
      defaultOpen
      className="rounded-lg border px-3 py-1"
      title={
        <span className="flex min-w-0 flex-1 justify-between gap-3">
          <span className="truncate" title={info.fileName}>
            {info.fileName}
          </span>
          <span className="shrink-0 font-normal text-muted-foreground">
            {plural(info.instrumentCount, 'instrument')}
          </span>
        </span>
      }
    >
      <div className="flex flex-col gap-3">
        <dl className="grid grid-cols-4 gap-3">
          <Fact label="Model">{info.model ?? '—'}</Fact>
          <Fact label="Source">{info.extractionSource ?? '—'}</Fact>
          <Fact label="Cleaned text">
            {`${length} chars${info.cleanedTextTruncated ? ' (truncated)' : ''}`}
          </Fact>
          <Fact label="Instruments detected">{info.instrumentCount}</Fact>
          {info.fallbackReason && (
            <div className="col-span-4">
              <Fact label="Fallback">{info.fallbackReason}</Fact>
            </div>
          )}
        </dl>
        {info.cleanedText.trim() ? (
          <>
            <Button
              variant="outline"
              size="sm"
              className="self-start"
              aria-expanded={showsText}
              onClick={() => setShowsText(!showsText)}
            >
              {showsText ? 'Hide cleaned text' : 'Show cleaned text'}
            </Button>
            {showsText && (
              <pre className="max-h-64 overflow-y-auto whitespace-pre-wrap rounded-md bg-muted p-3 text-xs">
                {info.cleanedText}
                {info.cleanedTextTruncated && '\n\n… (truncated)'}
              </pre>
            )}
          </>
        ) : (
          <p className="text-muted-foreground">
            Cleaned text not available for this extraction mode (model received the raw file
            natively).
          </p>
        )}
        {info.instruments.length > 0 && (
          <div>
            <h4 className="font-medium">Source snippets per field</h4>
            {info.instruments.map((instrument) => (
              <InstrumentSources key={instrument.index} instrument={instrument} />
            ))}
          </div>
        )}
      </div>
    </Collapsible>
  )
}

/** How each file was read, for whoever wonders about an answer. */
export function ExtractionDebugPanel({ infos }: { infos: readonly ExtractionDebugInfo[] }) {
  return (
    <Collapsible
      className="shrink-0"
      title={
        <span>
          Debug — extractor internals{' '}
          <span className="font-normal text-muted-foreground">{plural(infos.length, 'file')}</span>
        </span>
      }
    >
      <div className="flex flex-col gap-2">
        {infos.map((info, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name, and the list only grows.
          <FileInternals key={`${info.fileName}${i}`} info={info} />
        ))}
      </div>
    </Collapsible>
  )
}
