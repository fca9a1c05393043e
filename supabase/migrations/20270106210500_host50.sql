-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.require_open_registration() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.app_settings where key = 'registration' and value -> 'enabled' = 'false') then
    raise exception 'New accounts are switched off. Ask the administrator of this system for one.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.publish_table_change(
  p_database_id uuid, p_change_id uuid, p_count bigint, p_change jsonb default '{}', p_writer text default '',
  p_before jsonb default null, p_author uuid default null
) returns jsonb language plpgsql security definer set search_path = '' set enable_nestloop = off as $$
declare
  v_ids uuid[];
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
begin
  if v_outcome is not null then return v_outcome; end if;
  perform app.require_table_editor(p_database_id);
  with published as (
    delete from app.unpublished_rows where change_id = p_change_id and staged_by is not distinct from auth.uid() returning id
  )
  select array_agg(p.id order by r.position, r.id) into v_ids
  from published p join public.database_rows r on r.id = p.id and r.database_id = p_database_id;
  if coalesce(cardinality(v_ids), 0) <> p_count then
    -- Whoever wrote sends it again from the beginning.
    raise exception 'A part of this change is missing, so nothing was changed.' using errcode = '55P03';
  end if;
  v_outcome := public.change_table(p_database_id, p_change, p_writer, p_before);
  perform app.tell_kept_change('database_rows', p_database_id, v_ids, p_writer);
  perform app.tell_rows(p_database_id, 'row.created', v_ids);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.publish_table_change(uuid,uuid,bigint,jsonb,text,jsonb,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

do $$ begin
  if to_regclass('auth.identities') is not null then
    create trigger require_open_registration before insert on auth.users for each row execute function app.require_open_registration();
  end if;
end $$;
