import { type ComponentType, createElement, lazy } from 'react'

const failed = new Set<() => void>()

/**
 * A new release takes the files of the one before away, which only a new page can follow. One that
 * has just been loaded is the newest: there, something else is wrong.
 */
async function isReplaced(): Promise<boolean> {
  if (performance.now() < 10_000) return false
  const answer = await fetch('/', { method: 'HEAD', cache: 'no-store' }).catch(() => undefined)
  return answer?.ok ?? false
}

/**
 * A component whose code loads when it is first shown. React's `lazy` would remember for good that
 * a load failed; here the next try, after `AppErrorBoundary` said so, loads again.
 */
export function lazyView<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): ComponentType<Props> {
  const create = () =>
    lazy(() =>
      load().catch(async (cause) => {
        failed.add(renew)
        if (await isReplaced()) {
          location.reload()
          return new Promise<never>(() => {})
        }
        throw new Error(
          "This part couldn't be loaded. Check the connection and try again. If it still fails, reload the page.",
          { cause },
        )
      }),
    ) as ComponentType<Props>
  const renew = () => {
    View = create()
  }
  let View = create()
  return (props) => createElement(View, props)
}

/** Lets every component whose code could not be loaded load again. */
export function forgetFailedLoads(): void {
  for (const renew of failed) renew()
  failed.clear()
}
