-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.spread_page() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.private_to is distinct from old.private_to then
    -- What colleagues wrote below it stays with them, whoever put it there. The page of a row goes with its table.
    update public.pages set parent_id = null, space = 'workspace', sidebar_section = 'default'
    where parent_id = new.id and new.private_to is not null and created_by is distinct from new.private_to and not is_database_row;
    update public.pages set private_to = new.private_to where parent_id = new.id;
    -- What was typed and deleted again before others could see the page is none of their business.
    delete from public.page_edits where page_id = new.id;
  end if;
  if new.deleted_at is distinct from old.deleted_at then
    update public.pages set deleted_at = new.deleted_at
    where parent_id = new.id and deleted_at is not distinct from old.deleted_at;
  end if;
  if new.archived_at is distinct from old.archived_at then
    update public.pages set archived_at = new.archived_at
    where parent_id = new.id and archived_at is not distinct from old.archived_at;
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
