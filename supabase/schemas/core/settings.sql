-- A setting by app, group and name: what is stored, else what src/lib/settingDefaults.ts says.
create or replace function app.setting(p_app text, p_settings jsonb, variadic p_path text[]) returns text
language sql immutable set search_path = '' as $$
  select coalesce(nullif(p_settings #>> p_path, ''), app.setting_defaults() #>> (p_app || p_path))
$$;
