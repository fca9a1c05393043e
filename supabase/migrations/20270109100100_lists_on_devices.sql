-- Records whose content stays on devices, so that these ask whether their reader may still see it.
create table app.kept_records (kind text primary key);
grant select on app.kept_records to authenticated;
insert into app.kept_records (kind)
select parent from app.kept_lists union select unnest(array['pages', 'scrivana_documents']);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_list(p_table regclass, p_scope text) returns void
language plpgsql set search_path = '' as $$
declare
  v_list constant name := (select relname from pg_class where oid = p_table);
  v_parent constant regclass := (
    select c.confrelid from pg_constraint c join pg_attribute a on a.attrelid = c.conrelid and c.conkey = array[a.attnum]
    where c.conrelid = p_table and c.contype = 'f' and a.attname = p_scope);
begin
  insert into app.kept_lists (list, scope, parent)
  values (v_list, p_scope, (select relname from pg_class where oid = v_parent));
  insert into app.kept_records (kind) select relname from pg_class where oid = v_parent on conflict do nothing;
  execute format('create policy %1$I on public.kept_changes for select to authenticated using (list = %1$L and %2$s)', v_list,
    -- Guests read a workspace's name, and not what is in it.
    case when v_parent = 'public.workspaces'::regclass then 'scope_id = any ((select app.my_workspaces())::uuid[])'
      else format('exists (select from %s where id = scope_id)', v_parent) end);
  execute format('create trigger keep_added after insert on %s referencing new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_changed after update on %s referencing old table as former_rows new table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
  execute format('create trigger keep_removed after delete on %s referencing old table as changed_rows
    for each statement execute function app.note_kept_change(%L)', p_table, p_scope);
end $$;

create or replace function app.tell_access() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_kept_change('access', old.user_id, null, '');
  return null;
end $$;

create or replace function app.existing_records(p_kind text, p_ids uuid[]) returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (select from app.kept_records where kind = p_kind) then return; end if;
  return query execute format('select id from public.%I where id = any ($1)', p_kind) using p_ids;
end $$;

grant execute on function app.existing_records(text, uuid[]) to authenticated;

create or replace function public.open_records(p_ids uuid[]) returns table (id uuid, is_open boolean)
language plpgsql stable set search_path = '' as $$
declare v_kind text;
begin
  for v_kind in select kind from app.kept_records loop
    return query execute format('select k, %s from app.existing_records(%L, $1) k',
      -- Guests read a workspace's name, and not what is in it.
      case v_kind when 'workspaces' then 'k = any (app.my_workspaces())' else format('exists (select from public.%I r where r.id = k)', v_kind) end,
      v_kind) using p_ids;
  end loop;
end $$;

select app.offer('public.open_records(uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create policy access on public.kept_changes for select to authenticated
  using (list = 'access' and scope_id = (select auth.uid()));
create trigger tell_access after delete or update of role on public.workspace_members
  for each row execute function app.tell_access();
