-- A log entry belongs to a record, and these settings are one for each workspace.
alter table public.examora_settings
  add column id uuid not null default gen_random_uuid() unique,
  add column called text generated always as ('Data and settings') stored;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_save_settings(p_workspace_id uuid, p_changes jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant jsonb := (app.setting_defaults() -> 'examora') || coalesce((select settings from public.examora_settings where workspace_id = p_workspace_id), '{}');
  v public.examora_settings;
begin
  perform app.require_exam(p_workspace_id, 'admin');
  perform app.require_keys(p_changes, array(select jsonb_object_keys(app.setting_defaults() -> 'examora')));
  insert into public.examora_settings as s (workspace_id, settings, updated_by) values (p_workspace_id, p_changes, auth.uid())
  on conflict (workspace_id) do update set settings = s.settings || excluded.settings, updated_by = excluded.updated_by, updated_at = now()
  returning * into v;
  perform app.happened(v, 'changed', '{}', jsonb_build_object('changes', (
    select coalesce(jsonb_object_agg(key, jsonb_build_object('from', v_before -> key, 'to', value)), '{}') from jsonb_each(p_changes) where value <> v_before -> key)));
  return v.settings;
end $$;

select app.offer('public.examora_save_settings(uuid,jsonb)', 'authenticated');

create or replace function public.examora_exported(p_workspace_id uuid, p_what text, p_count int) returns void
language plpgsql security definer set search_path = '' as $$
declare s public.examora_settings;
begin
  perform app.require_exam(p_workspace_id);
  if p_what not in ('candidates', 'results') then raise exception 'Nobody exports “%” here.', p_what using errcode = 'PT422'; end if;
  insert into public.examora_settings (workspace_id) values (p_workspace_id) on conflict do nothing;
  select * into s from public.examora_settings where workspace_id = p_workspace_id;
  perform app.happened(s, 'exported', '{}', jsonb_build_object('what', p_what, 'count', p_count));
  if p_what = 'results' then
    perform app.tell_webhooks('examora', p_workspace_id, 'result.exported', jsonb_build_object('count', p_count));
  end if;
end $$;

select app.offer('public.examora_exported(uuid,text,integer)', 'authenticated');

create or replace function public.examora_spread(p_workspace_id uuid, p_assessment_id uuid default null, p_since date default null) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('count', count(score), 'average', round(avg(score), 1), 'passed', count(*) filter (where passed),
    'p25', round(percentile_cont(0.25) within group (order by score)::numeric, 1), 'p50', round(percentile_cont(0.5) within group (order by score)::numeric, 1),
    'p75', round(percentile_cont(0.75) within group (order by score)::numeric, 1), 'p90', round(percentile_cont(0.9) within group (order by score)::numeric, 1),
    'buckets', array(select count(*) filter (where least(greatest(ceil(s / 10), 1), 10) = b) from generate_series(1, 10) b
      left join unnest(array_agg(score) filter (where score is not null)) s on true group by b order by b))
  from public.examora_invitations
  where workspace_id = p_workspace_id and status = 'completed' and (p_assessment_id is null or assessment_id = p_assessment_id)
    and (p_since is null or completed_at >= (select p_since::timestamp at time zone app.workspace_zone(p_workspace_id)))
$$;

select app.offer('public.examora_spread(uuid,uuid,date)', 'authenticated');

create or replace function app.examora_guard_assessment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.examora_invitations where assessment_id = old.id and started_at is not null) then
    raise exception 'People have taken this assessment, and their results hang on it. Archive it instead.' using errcode = 'PT422';
  end if;
  if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.examora_settings', 'examora/settings', 'settings', 'called', 'settings/general');
