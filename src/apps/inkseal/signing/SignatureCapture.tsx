import { type ChangeEvent, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { cn } from '#core/ui/cn.ts'
import { followArrows } from '#core/ui/followArrows.ts'
import { padSize, readSignatureFile, writeSignature } from './drawing.ts'
import { TouchSignaturePad } from './TouchSignaturePad.tsx'

const modes = [
  { id: 'draw', label: 'Draw' },
  { id: 'type', label: 'Type' },
  { id: 'upload', label: 'Upload' },
] as const

const styles = [
  { label: 'Script', font: "'Brush Script MT', 'Segoe Script', cursive" },
  { label: 'Formal', font: "'Georgia', 'Times New Roman', serif" },
  { label: 'Modern', font: "'Courier New', monospace" },
]

const mostBytes = 10_000_000

interface SignatureCaptureProps {
  signerName: string
  /** Gets the signature as a picture. */
  onSave: (picture: string) => void
  className?: string
}

/** Takes a signature that is drawn, typed or brought along as a picture. */
export function SignatureCapture({ signerName, onSave, className }: SignatureCaptureProps) {
  const [mode, setMode] = useState<(typeof modes)[number]['id']>('draw')
  const [picture, setPicture] = useState('')
  const [name, setName] = useState(signerName)
  const [font, setFont] = useState(styles[0]!.font)
  const [error, setError] = useState<string>()

  const change = (next: typeof mode) => {
    setMode(next)
    setPicture('')
    setError(undefined)
  }
  const upload = async (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0]
    event.target.value = ''
    if (!file) return
    setError(undefined)
    if (file.size > mostBytes) return setError('Choose a picture of less than 10 MB.')
    await readSignatureFile(file).then(setPicture, () =>
      setError('This file is no picture that can be shown here.'),
    )
  }
  const save = () => onSave(mode === 'type' ? writeSignature(name.trim(), font) : picture)
  const isReady = mode === 'type' ? name.trim() !== '' : picture !== ''

  return (
    <div className={cn('flex flex-col gap-3', className)}>
      <div
        role="tablist"
        aria-label="How to sign"
        onKeyDown={followArrows}
        className="grid grid-cols-3 rounded-xl bg-accent p-1"
      >
        {modes.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={mode === id}
            tabIndex={mode === id ? 0 : -1}
            onClick={() => change(id)}
            className={cn(
              'h-10 rounded-lg font-medium text-base',
              mode === id ? 'bg-card shadow-raised' : 'text-muted-foreground',
            )}
          >
            {label}
          </button>
        ))}
      </div>

      {mode === 'draw' && <TouchSignaturePad {...padSize} onSign={setPicture} />}
      {mode === 'type' && (
        <>
          <input
            aria-label="Your name"
            value={name}
            maxLength={100}
            onChange={(event) => setName(event.target.value)}
            className="h-12 w-full rounded-xl border border-input bg-field px-4 text-lg"
          />
          <div
            role="radiogroup"
            aria-label="Style"
            onKeyDown={followArrows}
            className="flex flex-col gap-2"
          >
            {styles.map((style) => (
              // biome-ignore lint/a11y/useSemanticElements: each choice shows the signature itself
              <button
                key={style.label}
                type="button"
                role="radio"
                aria-checked={font === style.font}
                tabIndex={font === style.font ? 0 : -1}
                aria-label={style.label}
                onClick={() => setFont(style.font)}
                className={cn(
                  'flex h-16 items-center justify-between gap-3 overflow-hidden rounded-xl border bg-white px-4 text-neutral-900',
                  font === style.font && 'border-primary-fill ring-1 ring-primary-fill',
                )}
              >
                <span className="truncate text-2xl" style={{ fontFamily: style.font }}>
                  {name || ' '}
                </span>
                <span className="text-neutral-500 text-xs">{style.label}</span>
              </button>
            ))}
          </div>
        </>
      )}
      {mode === 'upload' && (
        <label className="flex min-h-32 cursor-pointer flex-col items-center justify-center gap-1 rounded-xl border border-input border-dashed bg-white p-4 text-neutral-900 focus-within:outline-2 focus-within:outline-ring">
          {picture ? (
            <img src={picture} alt="Your signature" className="max-h-32 max-w-full" />
          ) : (
            <>
              <span className="font-medium text-base">Choose a picture of your signature</span>
              <span className="text-neutral-500 text-sm">PNG, JPG or WebP, on white paper</span>
            </>
          )}
          <input
            type="file"
            accept="image/png,image/jpeg,image/webp"
            className="sr-only"
            onChange={upload}
          />
        </label>
      )}
      {error && (
        <p role="alert" className="text-base text-destructive">
          {error}
        </p>
      )}
      <OutsideButton disabled={!isReady} onClick={save}>
        Use this signature
      </OutsideButton>
    </div>
  )
}
