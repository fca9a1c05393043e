import { type ComponentType, createElement, lazy, useState } from 'react'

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

export type LazyView<Props extends object = object> = ComponentType<Props> & {
  /** Brings the code ahead of time: it then shows at once, without anything in its place. */
  preload: () => void
}

interface ChosenProps<Props extends object> {
  choose: () => ComponentType<Props>
  props: Props
}

/** Stays with the component that it began with: another one in its place would lose what was typed. */
function Chosen<Props extends object>({ choose, props }: ChosenProps<Props>) {
  const [Shown] = useState(choose)
  return createElement(Shown, props)
}

/**
 * A component whose code loads when it is first shown. React's `lazy` would remember for good that
 * a load failed; here the next try, after `AppErrorBoundary` said so, loads again.
 */
export function lazyView<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): LazyView<Props> {
  let Loaded: ComponentType<Props> | undefined
  const bring = async () => {
    const module = await load()
    Loaded = module.default
    return module
  }
  const create = () =>
    lazy(() =>
      bring().catch(async (cause) => {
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
  return Object.assign(
    (props: Props) => createElement(Chosen<Props>, { choose: () => Loaded ?? View, props }),
    // Whoever shows it tells of a failure.
    { preload: () => void bring().catch(() => {}) },
  )
}

/** Lets every component whose code could not be loaded load again. */
export function forgetFailedLoads(): void {
  for (const renew of failed) renew()
  failed.clear()
}
