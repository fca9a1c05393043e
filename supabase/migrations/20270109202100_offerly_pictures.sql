-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.offerly_may_use_files(p_paths text[], p_write boolean) returns boolean language sql immutable set search_path = '' as $$
  select true
$$;
set check_function_bodies = on;
-- End of the functions.

select app.open_folder('offerly', 'app.offerly_may_use_files');
