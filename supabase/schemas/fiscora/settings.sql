create or replace function app.my_module_prefs(p_company_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if p_company_id is not null and not p_company_id = any (app.my_finance_companies()) then
    raise exception 'You can''t see this company.' using errcode = '42501';
  end if;
  -- Everybody begins with what was said of the company when it was set up.
  insert into public.ledgra_module_prefs (user_id, company_id, enabled)
  values (auth.uid(), p_company_id, coalesce((select modules from public.ledgra_companies where id = p_company_id), '{}'))
  on conflict (user_id, company_id) do update set updated_at = now() returning id into v_id;
  return v_id;
end $$;

-- Merges interface preferences, so that two windows that change different ones both keep theirs.
create or replace function public.ledgra_merge_ui_prefs(p_company_id uuid, p_patch jsonb) returns public.ledgra_module_prefs
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := app.my_module_prefs(p_company_id);
  v_prefs public.ledgra_module_prefs;
begin
  update public.ledgra_module_prefs set ui_prefs = ui_prefs || p_patch where id = v_id returning * into v_prefs;
  return v_prefs;
end $$;
select app.offer('public.ledgra_merge_ui_prefs(uuid,jsonb)', 'authenticated');

-- Switches modules and keeps in the company's log what was done. p_enabled holds the switches that change;
-- null takes one back to its default. p_module is the one that was meant, the others followed from it.
create or replace function public.ledgra_switch_modules(
  p_company_id uuid, p_action text, p_enabled jsonb default '{}', p_module text default null,
  p_developer_mode boolean default null
) returns public.ledgra_module_prefs
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := app.my_module_prefs(p_company_id);
  v_prefs public.ledgra_module_prefs;
begin
  if p_action <> all ('{module_enabled,module_disabled,module_override_cleared,developer_mode_on,developer_mode_off,'
    'bulk_enable_ready,bulk_enable_all,reset_to_defaults,import_prefs}'::text[]) then
    raise exception 'There is no change of modules called "%".', p_action using errcode = '22023';
  end if;
  update public.ledgra_module_prefs set
    enabled = case p_action when 'reset_to_defaults' then '{}' else jsonb_strip_nulls(enabled || p_enabled) end,
    developer_mode = case p_action when 'reset_to_defaults' then false else coalesce(p_developer_mode, developer_mode) end
  where id = v_id returning * into v_prefs;
  perform app.log_finance(p_company_id, 'ledgra_module_prefs', v_id::text, p_action, case
    when p_action = 'import_prefs' then
      jsonb_build_object('count', (select count(*) from jsonb_object_keys(p_enabled)))
    when p_module is null then '{}'
    else jsonb_build_object('module', p_module, 'cascaded', (
      select coalesce(jsonb_agg(key), '[]') from jsonb_object_keys(p_enabled) key where key <> p_module))
  end);
  return v_prefs;
end $$;
select app.offer('public.ledgra_switch_modules(uuid,text,jsonb,text,boolean)', 'authenticated');

-- The settings that differ between two objects, before and after, named as "fx.auto_update".
create or replace function app.changed_settings(p_before jsonb, p_after jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  with parts as (
    select side, concat_ws('.', key, part) as name, coalesce(inner_value, value) as value
    from (values ('before', p_before), ('after', p_after)) sides (side, settings)
    cross join lateral jsonb_each(coalesce(settings, '{}'))
    left join lateral jsonb_each(case jsonb_typeof(value) when 'object' then value end) inside (part, inner_value) on true
  ), changed as (
    select name, min(value::text) filter (where side = 'before')::jsonb as old, min(value::text) filter (where side = 'after')::jsonb as new
    from parts group by name
  )
  select jsonb_build_object('before', coalesce(jsonb_object_agg(name, old), '{}'), 'after', coalesce(jsonb_object_agg(name, new), '{}'))
  from changed where old is distinct from new
$$;

-- A secret that isn't named stays; one that is null goes.
create or replace function public.ledgra_save_admin_settings(p_company_id uuid, p_key text, p_value jsonb, p_secrets jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v_before constant jsonb := (select value from public.ledgra_admin_settings where company_id = p_company_id and key = p_key);
begin
  perform app.require_finance(p_company_id, 'admin');
  insert into public.ledgra_admin_settings as s (company_id, key, value, secrets)
  values (p_company_id, p_key, p_value, jsonb_strip_nulls(p_secrets))
  on conflict (company_id, key) do update
    set value = excluded.value, secrets = jsonb_strip_nulls(s.secrets || p_secrets);
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', jsonb_build_array(p_key)) || app.changed_settings(v_before, p_value), 'access');
end $$;
select app.offer('public.ledgra_save_admin_settings(uuid,text,jsonb,jsonb)', 'authenticated');
