/*
 * Cleans, checks and stores the name used in a booking link.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'

/** What is left of a typed name. */
export const cleanName = (typed: string): string => typed.toLowerCase().replace(/[^a-z0-9-]/g, '')

/**
 * Needs three characters, with a letter or digit at both ends: "a-b" passes, "ab" and "-ab" do
 * not.
 */
export const isValidName = (name: string): boolean =>
  name.length >= 3 && /^[a-z0-9]([a-z0-9-]*[a-z0-9])?$/.test(name)

export const saveBookingName = (userId: string, username: string) =>
  write({
    // With `single`, an update that matched no row becomes an error.
    run: async () =>
      dataOf(
        await supabase
          .from('profiles')
          .update({ username })
          .eq('user_id', userId)
          .select('user_id')
          .single(),
      ),
    changes: ['profiles'],
    success: 'Username saved!',
    failure: false,
  })
