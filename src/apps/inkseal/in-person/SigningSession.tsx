import { CircleCheck, Hand, X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { SignHere } from '../signing/SignHere.tsx'
import { signHere } from '../signing/signHere.ts'
import { TakeBack } from './TakeBack.tsx'
import type { InPersonSession } from './useInPersonSessions.ts'

interface SigningSessionProps {
  id: string
  /** None while it is being loaded: the app behind it stays covered. */
  session: InPersonSession | undefined
  onClose: () => void
}

/** The whole window for the signers: whoever holds the device sees their own part, and nothing of the app. */
export function SigningSession({ id, session, onClose }: SigningSessionProps) {
  const {
    signers = [],
    current_signer_index: turn = 0,
    status,
    document_title: title,
  } = session ?? {}
  const window = useRef<HTMLDialogElement>(null)
  /** The signer who has taken the device. */
  const [holder, setHolder] = useState<string>()
  const act = useMemo(() => signHere({ in_person: id }), [id])
  const signer = signers[turn]
  const isOver = status === 'completed'

  const [isLeaving, setLeaving] = useState(false)

  useEffect(() => window.current?.showModal(), [])

  return (
    <dialog
      ref={window}
      aria-label={`Signing ${title}`}
      // The signers must not fall back into the app by a stray key; browsers let a second one through.
      onCancel={(event) => event.preventDefault()}
      onClose={() => window.current?.showModal()}
      className="m-0 size-full max-h-none max-w-none overflow-y-auto bg-background text-foreground"
    >
      {isLeaving ? (
        <TakeBack onBack={onClose} onCancel={() => setLeaving(false)} />
      ) : status === 'active' && signer && holder === signer.id ? (
        <SignHere
          key={signer.id}
          act={act}
          corner={
            <button
              type="button"
              aria-label="Leave"
              onClick={() => setHolder(undefined)}
              className="grid size-10 shrink-0 place-items-center rounded-lg text-muted-foreground hover:bg-accent"
            >
              <X aria-hidden className="size-5" />
            </button>
          }
          renderEnd={() => null}
        />
      ) : (
        <main className="mx-auto flex min-h-full max-w-md flex-col items-center justify-center px-6 py-12 text-center">
          {!session ? (
            <>
              <Spinner />
              <OutsideButton variant="plain" className="mt-8" onClick={() => setLeaving(true)}>
                Back to the app
              </OutsideButton>
            </>
          ) : status === 'cancelled' ? (
            <>
              <h1 className="text-balance font-semibold text-2xl">This session has ended</h1>
              <p className="mt-2 text-lg text-muted-foreground">
                Nobody can sign “{title}” here any more.
              </p>
              <OutsideButton className="mt-8 w-full" onClick={() => setLeaving(true)}>
                Back to the app
              </OutsideButton>
            </>
          ) : isOver ? (
            <>
              <CircleCheck aria-hidden className="size-14 text-success" />
              <h1 className="mt-5 text-balance font-semibold text-2xl">Everyone has signed</h1>
              <p className="mt-2 text-lg text-muted-foreground">
                “{title}” is complete. Each signer gets the signed file by mail.
              </p>
              <OutsideButton className="mt-8 w-full" onClick={() => setLeaving(true)}>
                Back to the app
              </OutsideButton>
            </>
          ) : (
            <>
              <Hand aria-hidden className="size-12 text-primary" />
              <p className="mt-5 text-lg text-muted-foreground">
                {turn + 1} of {signers.length} · {title}
              </p>
              <h1 className="mt-1 text-balance font-semibold text-2xl">
                Hand the device to {signer?.name}
              </h1>
              <OutsideButton className="mt-8 w-full" onClick={() => setHolder(signer?.id)}>
                I am {signer?.name}
              </OutsideButton>
              <OutsideButton
                variant="plain"
                className="mt-2 w-full"
                onClick={() => setLeaving(true)}
              >
                Go on later
              </OutsideButton>
            </>
          )}
        </main>
      )}
    </dialog>
  )
}
