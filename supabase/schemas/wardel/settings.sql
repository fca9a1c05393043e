-- What a log may say of a value: no secret, and nothing long.
create or replace function app.loggable(p_name text, p_value jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case
    when p_value is null or p_value = 'null' then 'null'
    when p_name ~* '(secret|password|token|credentials?|_?key)$' then '"(hidden)"'
    when jsonb_typeof(p_value) = 'object' then (
      select jsonb_object_agg(key, app.loggable(key, value)) from jsonb_each(p_value) having length(p_value::text) <= 2000 or count(*) = 0)
    when length(p_value::text) <= 2000 then p_value
  end
$$;

-- A workspace's choice of its logo stands among the settings, too, and is no act of those who look after the system.
create or replace function app.log_setting() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_key constant text := coalesce(new.key, old.key);
  v_old constant jsonb := case when jsonb_typeof(old.value) = 'object' then old.value else '{}' end;
  v_new constant jsonb := case when jsonb_typeof(new.value) = 'object' then new.value else '{}' end;
begin
  if auth.uid() is null or starts_with(v_key, 'emblaro_active_brand_logo:') or coalesce(current_setting('app.restoring', true), '') = 'yes' then
    return null;
  elsif v_key = 'disabled_plugins' then
    perform app.log_admin('app_toggled', 'app', id, jsonb_build_object('enabled', app.list(v_old -> 'ids') ? id))
    from (select jsonb_array_elements_text(app.list(v_old -> 'ids') || app.list(v_new -> 'ids')) as id) i
    group by id having (app.list(v_old -> 'ids') ? id) <> (app.list(v_new -> 'ids') ? id);
  else
    perform app.log_admin('setting_updated', 'setting', v_key, jsonb_build_object('changes', coalesce((
      select jsonb_object_agg(name, jsonb_build_object('from', app.loggable(name, v_old -> name), 'to', app.loggable(name, v_new -> name)))
      from jsonb_object_keys(v_old || v_new) name where v_old -> name is distinct from v_new -> name), '{}')));
  end if;
  return null;
end $$;

-- Saves part of a setting: what another administrator changed in it meanwhile stays, and what both changed is asked about,
-- if it is known what stood there (p_opened). The first to save it also puts the proposal in force that it began with. Row
-- rules say who may.
create or replace function public.save_app_setting(p_key text, p_proposal jsonb, p_change jsonb, p_opened jsonb default null) returns void
language plpgsql set search_path = '' as $$
declare
  v_stored constant jsonb := (select value from public.app_settings where key = p_key for update);
  v_theirs text;
begin
  select string_agg(format('%s: %s', name, left(v_stored ->> name, 200)), E'\n') into v_theirs from jsonb_object_keys(p_change) name
  where jsonb_typeof(v_stored) = 'object' and v_stored ? name and p_opened ? name
    and v_stored -> name not in (p_opened -> name, p_change -> name);
  if v_theirs is not null then raise exception '%', v_theirs using errcode = 'PT409'; end if;
  insert into public.app_settings as s (key, value) values (p_key, p_proposal || p_change)
  on conflict (key) do update set updated_at = now(), updated_by = auth.uid(),
    -- A file that was restored may hold anything; what can't take the change makes room for the proposal.
    value = case when jsonb_typeof(s.value) = 'object' then s.value else p_proposal end || p_change;
end $$;
select app.offer('public.save_app_setting(text,jsonb,jsonb,jsonb)', 'authenticated');

-- Takes one item out of the marketplace, or brings it back: what another administrator switched meanwhile stays. Row
-- rules say who may.
create or replace function public.switch_plugin(p_id text, p_is_on boolean) returns void
language sql set search_path = '' as $$
  insert into public.app_settings as s (key, value)
  values ('disabled_plugins', jsonb_build_object('ids', case when p_is_on then '[]' else jsonb_build_array(p_id) end))
  on conflict (key) do update set updated_at = now(), updated_by = auth.uid(), value = jsonb_build_object('ids',
    case when jsonb_typeof(s.value -> 'ids') = 'array' then (s.value -> 'ids') - p_id else '[]' end || (excluded.value -> 'ids'))
$$;
select app.offer('public.switch_plugin(text,boolean)', 'authenticated');

-- Every setting of the suite, in the form of its file.
create or replace function public.export_app_settings() returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  perform app.log_admin('settings_exported', 'system');
  return (select coalesce(jsonb_agg(jsonb_build_object('key', key, 'value', value) order by key), '[]') from public.app_settings);
end $$;
select app.offer('public.export_app_settings()', 'authenticated');

-- All of a file or nothing: half of it would be a system that nobody has set up.
create or replace function public.restore_app_settings(p_settings jsonb) returns int language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  if jsonb_typeof(p_settings) <> 'array' or exists (
    select from jsonb_array_elements(p_settings) s
    where jsonb_typeof(s) <> 'object' or coalesce(s ->> 'key', '') = '' or not s ? 'value'
  ) then
    raise exception 'Invalid settings file' using errcode = 'PT422';
  end if;
  perform set_config('app.restoring', 'yes', true);
  insert into public.app_settings (key, value, updated_at, updated_by)
  -- Of two entries for one key the later one counts.
  select distinct on (s ->> 'key') s ->> 'key', s -> 'value', now(), auth.uid()
  from jsonb_array_elements(p_settings) with ordinality e (s, n) order by s ->> 'key', n desc
  on conflict (key) do update set value = excluded.value, updated_at = excluded.updated_at, updated_by = excluded.updated_by;
  perform set_config('app.restoring', '', true);
  perform app.log_admin('settings_restored', 'system', null, jsonb_build_object('count', jsonb_array_length(p_settings)));
  return jsonb_array_length(p_settings);
end $$;
select app.offer('public.restore_app_settings(jsonb)', 'authenticated');

-- A hosted project decides some things itself: who signs in, and with which password.
create or replace function public.is_hosted() returns boolean language sql stable security definer set search_path = '' as $$
  select to_regclass('auth.identities') is not null
$$;
select app.offer('public.is_hosted()', 'authenticated');
