import { ImageOff } from 'lucide-react'
import { createContext, useContext, useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'

/** The address at which a stored picture can be seen; nothing while it isn't known yet. */
export type PictureAddress = (stored: string) => { url?: string; failed?: boolean }

/** Where pictures come from: signed for members, and already signed for whoever has the board's link. */
export const PictureContext = createContext<(stored: string) => ReturnType<PictureAddress>>(
  (stored) => ({
    url: stored,
  }),
)

interface PictureProps {
  src: string
  className?: string
  style?: React.CSSProperties
  alt?: string
}

/** A stored picture, with a sign that it is on its way, or that it can't be seen. */
export function Picture({ src, className, style, alt = '' }: PictureProps) {
  const usePicture = useContext(PictureContext)
  const { url, failed } = usePicture(src)
  const [loaded, setLoaded] = useState<string>()
  const [broken, setBroken] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture is tried anew
  useEffect(() => setBroken(false), [src])
  if (failed || broken) {
    return (
      <span
        className="absolute inset-0 grid place-items-center bg-muted text-muted-foreground"
        title="This picture can’t be shown"
      >
        <ImageOff aria-hidden className="size-6 max-h-1/2 max-w-1/2" />
      </span>
    )
  }
  return (
    <>
      {loaded !== src && (
        <span data-waiting className="absolute inset-0 grid place-items-center bg-muted/50">
          <Spinner className="size-5" />
        </span>
      )}
      {url && (
        <img
          src={url}
          alt={alt}
          crossOrigin="anonymous"
          draggable={false}
          onLoad={() => setLoaded(src)}
          onError={() => setBroken(true)}
          className={cn(
            'pointer-events-none transition-opacity duration-300',
            loaded !== src && 'opacity-0',
            className,
          )}
          style={style}
        />
      )}
    </>
  )
}
