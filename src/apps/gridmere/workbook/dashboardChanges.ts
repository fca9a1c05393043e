import { isObject, readText } from '#lib/read.ts'

const byId = (widgets: readonly unknown[]) =>
  new Map(widgets.flatMap((each) => (isObject(each) ? [[readText(each.id, ''), each]] : [])))

/** The widgets that differ, by id; null for one that went. */
export function changedWidgets(before: readonly unknown[], after: readonly unknown[]) {
  const [held, next] = [byId(before), byId(after)]
  const changed: Record<string, unknown> = {}
  for (const [id, widget] of next) {
    if (JSON.stringify(widget) !== JSON.stringify(held.get(id))) changed[id] = widget
  }
  for (const id of held.keys()) if (!next.has(id)) changed[id] = null
  return changed
}
