/*
 * Shows the logo in everyday scenes, a business card, a letter, a website and a phone, and saves
 * the chosen scene as a PNG. Each entry of mockups is a function that lays out its scene and calls
 * back for every logo it needs. MockupView supplies that callback, which adapts the current brand
 * settings to the size and scheme asked for, and exports the element that holds the scene.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { downloadElementAsPng } from '#core/files/elementImage.ts'
import { Button } from '#core/ui/Button.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBrandLook, type VariantSettings } from './brandLook.ts'
import { LogoVariant, type VariantId } from './LogoVariant.tsx'

/**
 * The part of the brand look that a scene needs; nothing here changes the settings.
 */
interface Place {
  settings: VariantSettings
  markup: string | undefined
}

/**
 * What a scene calls to place a logo. It says how large the mark's box should be in pixels,
 * whatever size is set for the brand; a scheme left out means the one chosen there.
 */
type Draw = (id: VariantId, size: number, scheme?: VariantSettings['scheme']) => ReactNode

/**
 * A grey bar that stands for text. The width doubles as the key, so bars side by side need
 * different widths or a key of their own.
 */
const line = (width: string, key?: string) => (
  <span key={key ?? width} className="block h-1.5 rounded-full bg-neutral-200" style={{ width }} />
)

/** Where people meet a logo. */
const mockups: { id: string; label: string; draw: (logo: Draw, name: string) => ReactNode }[] = [
  {
    id: 'business-card',
    label: 'Business card',
    // The front is nearly black and asks for the light scheme; the white back leaves the scheme to
    // the settings.
    draw: (logo, name) => (
      <div className="flex gap-6 bg-neutral-200 p-14">
        <div className="grid h-52 w-88 place-items-center rounded-md bg-neutral-900 shadow-lg">
          {logo('primary', 64, 'light')}
        </div>
        <div className="flex h-52 w-88 flex-col justify-between rounded-md bg-white p-6 text-neutral-800 shadow-lg">
          {logo('logomark', 44)}
          <div className="text-xs">
            <b className="block text-base">{name}</b>
            <span className="text-neutral-500">hello@example.com</span>
          </div>
        </div>
      </div>
    ),
  },
  {
    id: 'letterhead',
    label: 'Letter',
    // "100%" occurs twice among the bars, so their position is the key here.
    draw: (logo, name) => (
      <div className="bg-neutral-300 px-32 py-10">
        <div className="flex h-[34rem] w-96 flex-col bg-white p-8 shadow-lg">
          {logo('primary', 40)}
          <div className="mt-12 flex flex-col gap-3">
            {['45%', '92%', '100%', '96%', '88%', '100%', '72%'].map((width, at) =>
              line(width, `${at}`),
            )}
          </div>
          <span className="mt-auto border-t pt-3 text-2xs text-neutral-500">{name}</span>
        </div>
      </div>
    ),
  },
  {
    id: 'browser',
    label: 'Website',
    // The three menu bars differ by one percent just to have different keys. The favicon asked for
    // at 26 comes out as a box of 15.6 pixels, because LogoVariant takes 0.6 of the size for that
    // form.
    draw: (logo) => (
      <div className="bg-indigo-100 p-10">
        <div className="w-[46rem] overflow-hidden rounded-lg bg-white shadow-xl">
          <div className="flex h-9 items-center gap-1.5 bg-neutral-100 px-3">
            {['#f87171', '#fbbf24', '#34d399'].map((color) => (
              <span key={color} className="size-2.5 rounded-full" style={{ background: color }} />
            ))}
            <span className="ml-4 flex h-6 w-40 items-center gap-1.5 rounded-t-md bg-white px-2">
              {logo('favicon', 26)}
              {line('60%')}
            </span>
          </div>
          <div className="flex items-center justify-between px-8 py-4">
            {logo('primary', 40)}
            <span className="flex w-48 gap-4">
              {['30%', '31%', '32%'].map((width) => line(width))}
            </span>
          </div>
          <div className="grid h-64 place-items-center bg-neutral-50">{logo('vertical', 110)}</div>
        </div>
      </div>
    ),
  },
  {
    id: 'phone',
    label: 'Phone',
    // The mark lies on a white tile of its own, away from the dark screen, and a long name is cut
    // short beneath it.
    draw: (logo, name) => (
      <div className="bg-linear-to-br from-sky-200 to-violet-200 px-40 py-10">
        <div className="flex h-[32rem] w-64 flex-col items-center rounded-[2.5rem] border-8 border-neutral-900 bg-linear-to-b from-sky-700 to-indigo-900 pt-40">
          <div className="grid size-20 place-items-center rounded-2xl bg-white">
            {logo('logomark', 56)}
          </div>
          <span className="mt-2 max-w-40 truncate text-white text-xs">{name}</span>
        </div>
      </div>
    ),
  },
]

/** The logo where people will see it, and as a picture to take along. */
export default function MockupView() {
  const place: Place = useBrandLook()
  // The list is a constant with entries in it, so the first one is there to start with.
  const [id, setId] = useState(mockups[0]!.id)
  // The element around the scene is as wide as its content. The export thus takes the scene
  // itself, not the scrolling frame, which may be narrower.
  const stage = useRef<HTMLDivElement>(null)
  const { brandName } = place.settings
  // Up to 90 the small form is used, with its 14 pixel name, and above that the full one with 28.
  // A request for 64 passes on 128, which is halved to 64 again; 110 passes unchanged. The mark
  // fills at least 80 percent of its box, so that it stays visible in a scene. Any scheme but
  // "light" is drawn as "own".
  const draw: Draw = (variant, size, scheme = place.settings.scheme) => (
    <LogoVariant
      id={variant}
      markup={place.markup}
      settings={{
        ...place.settings,
        // The small form halves it.
        size: size > 90 ? size : 2 * size,
        markScale: Math.max(place.settings.markScale, 80),
        scheme: scheme === 'light' ? 'light' : 'own',
      }}
      mode={size > 90 ? 'full' : 'small'}
    />
  )
  const exportMockupPng = async () => {
    // The ref is empty until the scene has been mounted.
    if (!stage.current) return
    toast.info('Exporting mockup...')
    try {
      // The scene's id is part of the name, so the scenes of one brand don't share a file: "Acme"
      // on the phone gives "acme-phone-mockup.png". No padding is added, since each scene brings
      // its own ground and margins.
      await downloadElementAsPng(stage.current, `${brandName.toLowerCase()}-${id}-mockup.png`, {
        backgroundColor: 'transparent',
        padding: 0,
      })
      toast.success('Mockup exported!')
    } catch (error) {
      console.error(error)
      toast.error('Export failed')
    }
  }
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <SegmentedControl
          label="Mockup"
          value={id}
          onValueChange={setId}
          options={mockups.map(({ id, label }) => ({ value: id, label }))}
        />
        <Button onClick={exportMockupPng}>
          <Download aria-hidden /> Download PNG
        </Button>
      </div>
      <div className="overflow-auto">
        <div ref={stage} className="w-fit">
          {mockups.find((mockup) => mockup.id === id)?.draw(draw, brandName)}
        </div>
      </div>
    </div>
  )
}
