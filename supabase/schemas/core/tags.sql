-- Tags are texts in a column `tags text[]` of the records themselves. They are added and taken away here, one by one:
-- whoever writes back a whole list takes away what a colleague added meanwhile. The table's own rules hold.
create or replace function app.tagged_table(p_table text) returns regclass language plpgsql stable set search_path = '' as $$
declare v_table constant regclass := to_regclass(format('public.%I', p_table));
begin
  if not exists (select from pg_attribute where attrelid = v_table and attname = 'tags' and atttypid = 'text[]'::regtype) then
    raise exception 'These records have no tags.' using errcode = 'PT422';
  end if;
  return v_table;
end $$;

-- Adds a tag to some records, or takes one away, and says how many these were.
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

-- Gives a tag another name on all records of a workspace, or takes it from all of them with an empty one.
create or replace function public.rename_tag(p_table text, p_workspace_id uuid, p_name text, p_new_name text) returns void
language plpgsql set search_path = '' as $$
declare v_new constant text := nullif(left(trim(p_new_name), 60), '');
begin
  if v_new = p_name then return; end if;
  execute format('update %s set tags = array_remove(tags, $2) || case when $3 is null or tags @> array[$3] then ''{}''::text[] else array[$3] end
    where workspace_id = $1 and tags @> array[$2]', app.tagged_table(p_table)) using p_workspace_id, p_name, v_new;
end $$;
select app.offer('public.rename_tag(text,uuid,text,text)', 'authenticated');
