-- Icons of one's own, logos, and the look of the suite.

-- ---------------------------------------------------------------- looks

-- A look that somebody keeps: one's own, or one for everyone in a workspace, which may be in force there.
create table public.huewell_themes (
  id uuid primary key default gen_random_uuid(),
  -- Whose it is: a person's or a workspace's.
  user_id uuid references auth.users (id) on delete cascade,
  workspace_id uuid references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  description text check (length(description) <= 500),
  skin jsonb not null check (jsonb_typeof(skin) = 'object' and length(skin::text) <= 10000),
  is_applied boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (num_nonnulls(user_id, workspace_id) = 1),
  check (not is_applied or workspace_id is not null)
);
create unique index one_applied_theme on public.huewell_themes (workspace_id) where is_applied;
create index on public.huewell_themes (user_id);
select app.touches('public.huewell_themes');
select app.lock_table('public.huewell_themes');
select app.keep_in_workspace('public.huewell_themes');
create policy read on public.huewell_themes for select to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[]));
create policy own on public.huewell_themes to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
create policy manage on public.huewell_themes to authenticated
  using (workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))
  with check (workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));

-- The suite's own look, for everyone who is signed in.
create policy read_theme on public.app_settings for select to authenticated using (key = 'theme_settings');

-- ---------------------------------------------------------------- brands from outside

alter table public.retrivo_brands
  add column name text,
  add column logo_url text,
  add column brand_data jsonb not null default '{}';

-- Every page reads all of them, so a picture stands in a file and not in its row.
alter table public.emblaro_brand_logo_overrides
  add constraint address_is_short check (length(selected_url) <= 2000) not valid;

-- Logos that a workspace chose. Its first folder is the workspace.
select app.offer_bucket('brand-logos', 'workspace', true);

-- ---------------------------------------------------------------- logos and icons that were drawn here

create table public.emblaro_logos (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  -- The mark alone; a name beside it is set in type by whoever shows it.
  svg_code text not null check (length(svg_code) <= 100000),
  prompt text,
  style text,
  metadata jsonb not null default '{}' check (jsonb_typeof(metadata) = 'object'),
  is_favorite boolean not null default false,
  is_public boolean not null default false,
  public_slug text unique,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.emblaro_logos (workspace_id, created_at desc);
select app.touches('public.emblaro_logos');
select app.protect_workspace('public.emblaro_logos');
-- They are drawn by a function; people name them, mark them and show them.
revoke insert, update on public.emblaro_logos from authenticated;
grant update (name, is_favorite, is_public) on public.emblaro_logos to authenticated;

create table public.emblaro_backups (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  icon_data jsonb not null default '[]' check (jsonb_typeof(icon_data) = 'array'),
  style_config jsonb not null default '{}',
  icon_count integer not null default 0,
  created_at timestamptz not null default now()
);
create index on public.emblaro_backups (workspace_id, created_at desc);
select app.protect_workspace('public.emblaro_backups');
-- A backup stays what it was.
revoke update on public.emblaro_backups from authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.may_use_icons(p_paths text[], p_write boolean) returns boolean
language sql immutable set search_path = '' as $$select true$$;

create or replace function public.apply_theme(p_workspace_id uuid, p_theme_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins decide how this workspace looks.' using errcode = '42501';
  end if;
  update public.huewell_themes set is_applied = false where workspace_id = p_workspace_id and is_applied;
  if p_theme_id is null then return; end if;
  update public.huewell_themes set is_applied = true where workspace_id = p_workspace_id and id = p_theme_id;
  if not found then
    raise exception 'This theme is no longer there.' using errcode = 'P0002';
  end if;
end $$;

select app.offer('public.apply_theme(uuid,uuid)', 'authenticated');

create or replace function public.emblaro_restore_backup(p_backup_id uuid) returns jsonb
language plpgsql set search_path = '' as $$
declare v_backup public.emblaro_backups;
begin
  select * into v_backup from public.emblaro_backups where id = p_backup_id;
  if not found then
    raise exception 'This backup is no longer there.' using errcode = 'P0002';
  end if;
  if not v_backup.workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors change the icons of this workspace.' using errcode = '42501';
  end if;
  delete from public.emblaro_icon_overrides where workspace_id = v_backup.workspace_id;
  insert into public.emblaro_icon_overrides (workspace_id, app_id, override_type, image_url, svg_code, color_primary)
  select distinct on (icon ->> 'app_id') v_backup.workspace_id, icon ->> 'app_id',
    coalesce(icon ->> 'override_type', 'image'), icon ->> 'image_url', icon ->> 'svg_code', icon ->> 'color_primary'
  from jsonb_array_elements(v_backup.icon_data) with ordinality as entry (icon, place)
  where icon ->> 'app_id' is not null
  order by icon ->> 'app_id', place desc;
  return v_backup.style_config;
end $$;

select app.offer('public.emblaro_restore_backup(uuid)', 'authenticated');

create or replace function app.name_public_logo() returns trigger language plpgsql set search_path = '' as $$
begin
  while new.is_public and new.public_slug is null loop
    new.public_slug := left(gen_random_uuid()::text, 8);
    if exists (select from public.emblaro_logos where public_slug = new.public_slug) then new.public_slug := null; end if;
  end loop;
  return new;
end $$;

create or replace function app.my_logo_settings(p_least text) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg('emblaro_active_brand_logo:' || id), '{}') from unnest(app.my_workspaces(p_least)) id
$$;

create or replace function app.is_own_logo(p_key text, p_value jsonb) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.emblaro_logos
    where id = app.as_id(p_value ->> 'logo_id') and workspace_id = app.as_id(substr(p_key, 27)))
$$;
set check_function_bodies = on;
-- End of the functions.

select app.open_folder('glyphen', 'app.may_use_icons');

create trigger name_public_logo before insert or update on public.emblaro_logos
  for each row execute function app.name_public_logo();

create policy read_logo on public.app_settings for select to authenticated
  using (key = any ((select app.my_logo_settings('viewer'))::text[]));
create policy choose_logo on public.app_settings for insert to authenticated
  with check (key = any ((select app.my_logo_settings('editor'))::text[]) and app.is_own_logo(key, value));
create policy change_logo on public.app_settings for update to authenticated
  using (key = any ((select app.my_logo_settings('editor'))::text[]))
  with check (key = any ((select app.my_logo_settings('editor'))::text[]) and app.is_own_logo(key, value));
create policy clear_logo on public.app_settings for delete to authenticated
  using (key = any ((select app.my_logo_settings('editor'))::text[]));
