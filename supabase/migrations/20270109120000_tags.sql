-- Tags of any records are added and taken away one by one.
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inkseal_file_agreements(uuid[],jsonb);

create or replace function app.tagged_table(p_table text) returns regclass language plpgsql stable set search_path = '' as $$
declare v_table constant regclass := to_regclass(format('public.%I', p_table));
begin
  if not exists (select from pg_attribute where attrelid = v_table and attname = 'tags' and atttypid = 'text[]'::regtype) then
    raise exception 'These records have no tags.' using errcode = 'PT422';
  end if;
  return v_table;
end $$;

create or replace function public.change_tags(p_table text, p_ids uuid[], p_add text default null, p_remove text default null) returns int
language plpgsql set search_path = '' as $$
declare
  v_add constant text := nullif(left(trim(p_add), 60), '');
  v_count int;
begin
  execute format('update %s set tags = array_remove(tags, $2) || case when $3 is null or tags @> array[$3] then ''{}''::text[] else array[$3] end
    where id = any ($1)', app.tagged_table(p_table)) using p_ids, p_remove, v_add;
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.change_tags(text,uuid[],text,text)', 'authenticated');

create or replace function public.rename_tag(p_table text, p_workspace_id uuid, p_name text, p_new_name text) returns void
language plpgsql set search_path = '' as $$
declare v_new constant text := nullif(left(trim(p_new_name), 60), '');
begin
  if v_new = p_name then return; end if;
  execute format('update %s set tags = array_remove(tags, $2) || case when $3 is null or tags @> array[$3] then ''{}''::text[] else array[$3] end
    where workspace_id = $1 and tags @> array[$2]', app.tagged_table(p_table)) using p_workspace_id, p_name, v_new;
end $$;

select app.offer('public.rename_tag(text,uuid,text,text)', 'authenticated');

create or replace function public.inkseal_file_agreements(p_ids uuid[], p_folder_id uuid) returns integer
language plpgsql set search_path = '' as $$
declare v_found integer;
begin
  update public.inkseal_documents set folder_id = p_folder_id where id = any (p_ids);
  get diagnostics v_found = row_count;
  return v_found;
end $$;

select app.offer('public.inkseal_file_agreements(uuid[],uuid)', 'authenticated');

create or replace function public.inkseal_rename_tag(p_workspace_id uuid, p_name text, p_new_name text) returns void
language plpgsql set search_path = '' as $$
declare v_new text := nullif(trim(p_new_name), '');
begin
  if v_new = p_name then return; end if;
  perform public.rename_tag('inkseal_documents', p_workspace_id, p_name, p_new_name);
  if v_new is null or exists (
    select from public.inkseal_tags where workspace_id = p_workspace_id and name = v_new) then
    delete from public.inkseal_tags where workspace_id = p_workspace_id and name = p_name;
  else
    update public.inkseal_tags set name = v_new where workspace_id = p_workspace_id and name = p_name;
  end if;
end $$;

select app.offer('public.inkseal_rename_tag(uuid,text,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
