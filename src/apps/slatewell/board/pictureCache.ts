import { useCallback, useEffect, useRef, useState } from 'react'
import { openPicture } from '#core/files/openPicture.ts'
import { pictureAddress } from '#core/stage/picture/pictureStore.ts'
import type { PictureSource } from '../elements/paintElement.ts'

const small = 320
const atOnce = 6

/** Small copies of pictures, for a board that is seen from afar. Another function is given as soon as more are there. */
export function usePictureSource(): PictureSource {
  const held = useRef(new Map<string, ImageBitmap | undefined>())
  const queue = useRef<string[]>([])
  const running = useRef(0)
  const [version, setVersion] = useState(0)
  useEffect(
    () => () => {
      for (const picture of held.current.values()) picture?.close()
      held.current.clear()
    },
    [],
  )
  const next = useCallback(async () => {
    const stored = queue.current.pop()
    if (stored === undefined || running.current >= atOnce) return
    running.current += 1
    try {
      const address = await pictureAddress(stored)
      if (address) {
        const picture = await openPicture(address, 'anonymous')
        const scale = Math.min(1, small / Math.max(picture.naturalWidth, picture.naturalHeight, 1))
        const size = { resizeWidth: Math.max(1, Math.round(picture.naturalWidth * scale)) }
        held.current.set(stored, await createImageBitmap(picture, size))
      }
    } catch {
      // Its place stays grey.
    } finally {
      running.current -= 1
      if (!queue.current.length) setVersion((before) => before + 1)
      void next()
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new function has the board painted anew
  return useCallback(
    (stored) => {
      if (!stored) return undefined
      if (!held.current.has(stored)) {
        held.current.set(stored, undefined)
        queue.current.push(stored)
        void next()
      }
      return held.current.get(stored)
    },
    [version, next],
  )
}
