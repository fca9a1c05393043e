import { toast } from './toast.tsx'

/** Puts a text on the clipboard, and says whether that worked. */
export async function copyText(text: string, success = 'Copied'): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(success)
    return true
  } catch {
    // Refused by the person or the browser, which also hides it from pages that came without encryption.
    toast.error('The clipboard can’t be reached.')
    return false
  }
}
