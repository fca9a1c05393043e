import { CircleCheck, CircleX, FileSearch } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeExactMoment } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { sha256 } from '#lib/sha256.ts'

interface Match {
  kind: 'signed' | 'original'
  title: string
  status: string
  completed_at: string | null
  signers: { name: string; signed_at: string }[] | null
}

interface Answer {
  fileName: string
  digest: string
  match: Match | null
}

/** Where the code on a certificate leads: is this file the signed one? The file itself stays on the device. */
export default function VerifyPage() {
  const { id } = useParams()
  const [answer, setAnswer] = useState<Answer>()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  useEffect(() => {
    document.title = 'Check a signed file'
  }, [])

  const check = async ([file]: File[]) => {
    if (!file) return
    setBusy(true)
    setError(undefined)
    setAnswer(undefined)
    try {
      const digest = await sha256(new Uint8Array(await file.arrayBuffer()))
      const { match } = await callOutside<{ match: Match | null }>('inkseal-verify', {
        body: { id, sha256: digest },
      })
      setAnswer({ fileName: file.name, digest, match })
    } catch {
      setError('The file could not be checked. Check your connection and try again.')
    }
    setBusy(false)
  }

  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-lg flex-col justify-center gap-6 px-5 py-10">
      <header className="text-center">
        <span className="mx-auto grid size-14 place-items-center rounded-full bg-primary-tint text-primary">
          <FileSearch aria-hidden className="size-6" />
        </span>
        <h1 className="mt-5 text-balance font-semibold text-2xl tracking-tight">
          Is this the signed file?
        </h1>
        <p className="mt-2 text-pretty text-lg text-muted-foreground">
          Choose the file that you have. It stays on your device; only its digest is compared.
        </p>
      </header>
      <FileDrop
        accept=".pdf,application/pdf"
        disabled={busy}
        onFiles={check}
        title={<span className="text-lg">Drop the PDF here, or choose it</span>}
      />
      {busy && <Spinner className="mx-auto size-5" />}
      {error && (
        <Notice tone="destructive" className="text-base">
          {error}
        </Notice>
      )}
      {answer && <Verdict {...answer} />}
    </main>
  )
}

function Verdict({ fileName, digest, match }: Answer) {
  const isSigned = match?.kind === 'signed'
  const Icon = isSigned ? CircleCheck : CircleX
  return (
    <section role="status" className="rounded-2xl border bg-card p-5 text-lg">
      <h2 className="flex items-center gap-2 font-semibold text-xl">
        <Icon
          aria-hidden
          className={isSigned ? 'size-6 text-success' : 'size-6 text-destructive'}
        />
        {isSigned
          ? 'Yes, nothing was changed'
          : match
            ? 'This is the file before it was signed'
            : 'No, this is not the signed file'}
      </h2>
      <p className="mt-1 text-muted-foreground">
        {match
          ? `${fileName} belongs to “${match.title}”.`
          : `${fileName} was changed, or belongs to another agreement.`}
      </p>
      {isSigned && (
        <ul className="mt-4 flex flex-col gap-1 text-base">
          {match.signers?.map(({ name, signed_at }) => (
            <li key={name + signed_at} className="flex justify-between gap-4">
              <span className="truncate">{name}</span>
              <time dateTime={signed_at} className="shrink-0 text-muted-foreground">
                {writeExactMoment(signed_at)}
              </time>
            </li>
          ))}
        </ul>
      )}
      <p className="mt-4 break-all font-mono text-muted-foreground text-xs">SHA-256 {digest}</p>
    </section>
  )
}
