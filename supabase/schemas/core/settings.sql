-- A setting by app, group and name: what is stored, else what src/lib/settingDefaults.ts says.
create or replace function app.setting(p_app text, p_settings jsonb, variadic p_path text[]) returns text
language sql immutable set search_path = '' as $$
  select coalesce(nullif(p_settings #>> p_path, ''), app.setting_defaults() #>> (p_app || p_path))
$$;

-- Refuses a key that nobody reads, such as a misspelt one.
create or replace function app.require_keys(p_object jsonb, p_keys text[]) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if p_object - p_keys <> '{}' then
    raise exception 'Nothing is known about "%".', (select key from jsonb_object_keys(p_object - p_keys) key limit 1)
      using errcode = '22023';
  end if;
end $$;

-- A whole number above nothing, however a settings form has kept it.
create or replace function app.whole(p_text text) returns int language sql immutable set search_path = '' as $$
  select nullif(case when trim(p_text) ~ '^\d{1,9}$' then trim(p_text)::int end, 0)
$$;

-- So many days. More than a century would lead to dates that nobody can count to, and one company's work would end everybody's.
create or replace function app.days(p_text text) returns interval language sql immutable set search_path = '' as $$
  select least(app.whole(p_text), 36500) * interval '1 day'
$$;
