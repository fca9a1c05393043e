-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inkseal_void_agreements(uuid[]);

drop function inkseal_delete_agreements(uuid[]);
set check_function_bodies = on;
-- End of the functions.
