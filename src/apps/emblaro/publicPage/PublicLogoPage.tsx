/*
 * Shows one shared logo on a light and a dark ground, with a link to download it. The slug from
 * the path goes to SharedView, which calls its child with the logo, and ReadyLogo then turns the
 * markup into a single address that both pictures and the download use.
 */
import { useParams } from 'react-router'
import { svgAddress } from '#core/files/svgAddress.ts'
import { SharedView } from '#core/outside/SharedView.tsx'

interface SharedLogo {
  name: string
  svg: string
}

/**
 * Fixed colours, so the two grounds do not change with the theme of the page. Each name serves as
 * the React key, so it must be unique, and is read out in the alt text.
 */
const grounds = [
  { name: 'light', background: '#ffffff' },
  { name: 'dark', background: '#14161c' },
]

/** A logo for whoever has its link. */
export default function PublicLogoPage() {
  const { slug } = useParams()
  return (
    <SharedView<SharedLogo>
      from="emblaro-shared-logo"
      link={{ slug }}
      noun="logo"
      titleOf={(logo) => logo?.name ?? 'Logo'}
      loading={<div role="status" aria-label="Loading" className="h-dvh" />}
    >
      {(logo) => <ReadyLogo logo={logo} />}
    </SharedView>
  )
}

/** On both grounds, and to take along. */
function ReadyLogo({ logo }: { logo: SharedLogo }) {
  // As a picture it can neither run nor fetch anything.
  const picture = svgAddress(logo.svg)
  return (
    <main className="mx-auto flex min-h-dvh max-w-3xl flex-col justify-center gap-8 px-5 py-12">
      <h1 className="text-center font-semibold text-3xl tracking-tight">{logo.name}</h1>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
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
