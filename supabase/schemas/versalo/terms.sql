-- Terms that may stand in a text, by their first letters at each place of it. Where exactly they stand, the page works out.
create or replace function app.versalo_terms_in(p_workspace_id uuid, p_from text, p_to text, p_text text)
returns setof public.versalo_glossary_terms language sql stable security definer set search_path = '' as $$
  select t.* from public.versalo_glossary_terms t
  where t.workspace_id = p_workspace_id and t.source_language = p_from and t.target_language = p_to
    and left(lower(t.source_term), 5) = any (array(
      select distinct substr(lower(left(p_text, 2000)), place, length) from generate_series(1, least(length(p_text), 2000)) place cross join generate_series(1, 5) length))
    and position(lower(t.source_term) in lower(p_text)) > 0
  limit 200
$$;

create or replace function public.versalo_find_terms(p_workspace_id uuid, p_from text, p_to text, p_text text)
returns setof public.versalo_glossary_terms language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return query select * from app.versalo_terms_in(p_workspace_id, p_from, p_to, p_text);
end $$;
select app.offer('public.versalo_find_terms(uuid,text,text,text)', 'authenticated');

-- Adds terms from a file. Those that are known are brought up to date. Answers how many were new.
create or replace function public.versalo_import_terms(p_workspace_id uuid, p_terms jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if jsonb_array_length(app.list(p_terms)) > 5000 then raise exception 'At most 5,000 terms can be added at once.' using errcode = 'PT413'; end if;
  with stored as (
    insert into public.versalo_glossary_terms as g (workspace_id, source_term, target_term, source_language, target_language, definition, part_of_speech,
      category, is_forbidden, exact_match, created_by)
    select distinct on (source_language, target_language, source_term, target_term, category) p_workspace_id, source_term, target_term, source_language,
      target_language, definition, part_of_speech, category, coalesce(is_forbidden, false), coalesce(exact_match, true), auth.uid()
    from jsonb_populate_recordset(null::public.versalo_glossary_terms, p_terms)
    on conflict (workspace_id, source_language, target_language, source_term, target_term, category) do update
    set definition = coalesce(excluded.definition, g.definition), part_of_speech = coalesce(excluded.part_of_speech, g.part_of_speech),
      is_forbidden = excluded.is_forbidden
    returning xmax = 0 as is_new
  )
  select count(*) filter (where is_new) into v_count from stored;
  return v_count;
end $$;
select app.offer('public.versalo_import_terms(uuid,jsonb)', 'authenticated');
