import { useEffect, useState } from 'react'

interface Converted<T> {
  result?: T
  failure?: string
}

/**
 * What a file's bytes became, once its reader is loaded and done. Keep `convert` outside the component.
 * A result that comes after the bytes have changed is dropped.
 */
export function useConverted<T>(
  bytes: ArrayBuffer,
  convert: (bytes: ArrayBuffer) => Promise<T>,
  usualFailure: string,
): Converted<T> {
  const [state, setState] = useState<Converted<T> & { of?: ArrayBuffer }>({})
  useEffect(() => {
    let ended = false
    convert(bytes).then(
      (result) => !ended && setState({ of: bytes, result }),
      (error: unknown) => {
        const failure = (error instanceof Error && error.message) || usualFailure
        if (!ended) setState({ of: bytes, failure })
      },
    )
    return () => {
      ended = true
    }
  }, [bytes, convert, usualFailure])
  return state.of === bytes ? state : {}
}
