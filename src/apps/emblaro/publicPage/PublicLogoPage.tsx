import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { svgAddress } from '#core/files/svgAddress.ts'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'

interface SharedLogo {
  name: string
  svg: string
}

const grounds = [
  { name: 'light', background: '#ffffff' },
  { name: 'dark', background: '#14161c' },
]

/** A logo for whoever has its link, on both grounds and to take along. */
export default function PublicLogoPage() {
  const { slug } = useParams()
  const [logo, setLogo] = useState<SharedLogo>()
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      const found = await callOutside<SharedLogo>('emblaro-shared-logo', { body: { slug } })
      document.title = found.name
      setLogo(found)
    } catch (error) {
      const isAnswer = error instanceof PortalHttpError
      setFailure({
        text: isAnswer ? error.message : 'Check your connection and try again.',
        isFinal: isAnswer && error.status < 500,
      })
    }
  }, [slug])
  useEffect(() => void load(), [load])

  if (failure) {
    return (
      <OutsideMessage title="This logo can’t be shown" onRetry={failure.isFinal ? undefined : load}>
        {failure.text}
      </OutsideMessage>
    )
  }
  if (!logo) return <div role="status" aria-label="Loading" className="h-dvh" />
  // As a picture it can neither run nor fetch anything.
  const picture = svgAddress(logo.svg)
  return (
    <main className="mx-auto flex min-h-dvh max-w-3xl flex-col justify-center gap-8 px-5 py-12">
      <h1 className="text-center font-semibold text-3xl tracking-tight">{logo.name}</h1>
      <div className="grid gap-4 sm:grid-cols-2">
        {grounds.map(({ name, background }) => (
          <div
            key={name}
            style={{ background }}
            className="grid aspect-square place-items-center rounded-2xl border"
          >
            <img src={picture} alt={`${logo.name} on a ${name} ground`} className="size-1/2" />
          </div>
        ))}
      </div>
      <a
        href={picture}
        download={`${logo.name}.svg`}
        className="mx-auto inline-flex h-11 items-center rounded-lg bg-primary-fill px-5 font-medium text-base text-white"
      >
        Download SVG
      </a>
    </main>
  )
}
