import { type RefObject, useRef, useState } from 'react'

/** Whoever fails again within this time, in milliseconds, gets no further with another address. */
const patience = 60_000

/**
 * A player whose address runs out while somebody pauses, or whose connection breaks off: it asks for a fresh one and goes on
 * where it was. `readAnew` gives it, and has it shown as the player's.
 */
export function useSound(
  player: RefObject<HTMLAudioElement | null>,
  readAnew: () => Promise<string | undefined>,
) {
  const [failure, setFailure] = useState<string>()
  const lastTry = useRef(0)
  const seek = (seconds: number) => {
    if (!player.current) return
    player.current.currentTime = seconds
    void player.current.play().catch(() => {})
  }
  const goOn = async () => {
    const { currentTime: at = 0, paused: isPaused = true } = player.current ?? {}
    if (Date.now() - lastTry.current < patience) {
      return setFailure('This can’t be played here. Try it again later, or in another browser.')
    }
    lastTry.current = Date.now()
    const resume = () => (isPaused ? undefined : seek(at))
    player.current?.addEventListener('loadedmetadata', resume, { once: true })
    try {
      // The same one again changes nothing by itself.
      if ((await readAnew()) === player.current?.currentSrc) player.current?.load()
    } catch (error) {
      player.current?.removeEventListener('loadedmetadata', resume)
      setFailure((error as Error).message)
    }
  }
  return {
    seek,
    failure,
    /** For the element that plays. */
    sound: { onError: goOn, onPlaying: () => setFailure(undefined) },
  }
}
