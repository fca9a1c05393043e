-- A logo that is shown to everyone gets a short name of its own, and keeps it when it is hidden and shown again.
create or replace function app.name_public_logo() returns trigger language plpgsql set search_path = '' as $$
begin
  while new.is_public and new.public_slug is null loop
    new.public_slug := left(gen_random_uuid()::text, 8);
    if exists (select from public.emblaro_logos where public_slug = new.public_slug) then new.public_slug := null; end if;
  end loop;
  return new;
end $$;

-- The logo that a workspace made its own is named in the suite's settings, under a key that ends with its id.
create or replace function app.my_logo_settings(p_least text) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg('emblaro_active_brand_logo:' || id), '{}') from unnest(app.my_workspaces(p_least)) id
$$;

-- Only one of its own logos, and nothing beside it: another workspace's would be shown to people who may not see it.
create or replace function app.is_own_logo(p_key text, p_value jsonb) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_value = jsonb_build_object('logo_id', p_value -> 'logo_id') and exists (select from public.emblaro_logos
    where id = app.as_id(p_value ->> 'logo_id') and workspace_id = app.as_id(substr(p_key, 27)))
$$;
