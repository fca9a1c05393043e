-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.spread_page() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.private_to is distinct from old.private_to then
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

create or replace function app.search_form(p_text text) returns text
language sql immutable set search_path = '' as $$
  select case when octet_length(p_text) = length(p_text) then lower(p_text) else translate(lower(p_text),
    'àáâãäåāăąçćčďđèéêëēėęěğìíîïīįıłñńňòóôõöøōőřśšşșťțùúûüūůűųýÿźżž',
    'aaaaaaaaacccddeeeeeeeegiiiiiiilnnnoooooooorssssttuuuuuuuuyyzzz') end
$$;

create or replace function app.place_of(p_word text, p_texts text) returns integer
language sql immutable set search_path = '' as $$
  select position(app.search_form(substr(written, 2, length(written) - 2)) in app.search_form(p_texts))
  from cast(to_json(p_word) as text) written
$$;
set check_function_bodies = on;
-- End of the functions.
