-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.guard_document_file() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_path constant text := app.stored_path(new.file_url);
begin
  if tg_op = 'UPDATE' and new.file_url is not distinct from old.file_url then return new; end if;
  -- An address elsewhere is no file of ours, and the backend itself names files that it has just stored.
  if v_path is not null and auth.uid() is not null and not public.may_use_files(array[v_path]) then
    raise exception 'This file belongs to a company whose records are closed to you.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
