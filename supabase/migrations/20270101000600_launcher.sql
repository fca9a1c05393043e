-- How people arrange their apps, and the pictures under which a workspace shows apps and brands.

-- The launcher's whole settings object, one per person, so that it follows them to the next device.
create table public.choosel_preferences (
  user_id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  preferences_json jsonb,
  updated_at timestamptz not null default now()
);
select app.protect_personal('public.choosel_preferences');

create table public.emblaro_icon_overrides (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  app_id text not null,
  override_type text not null,
  image_url text,
  svg_code text,
  color_primary text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, app_id)
);
select app.touches('public.emblaro_icon_overrides');
select app.protect_workspace('public.emblaro_icon_overrides');

create table public.emblaro_brand_logo_overrides (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  brand_name text not null,
  selected_url text not null,
  source text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (workspace_id, brand_name)
);
select app.touches('public.emblaro_brand_logo_overrides');
select app.protect_workspace('public.emblaro_brand_logo_overrides');

-- Brands that a function fetched from outside. People read and remove them, but never write them.
create table public.retrivo_brands (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  domain text not null,
  icon_url text,
  updated_at timestamptz not null default now(),
  unique (workspace_id, domain)
);
select app.touches('public.retrivo_brands');
select app.protect_workspace('public.retrivo_brands');
revoke insert, update on public.retrivo_brands from authenticated;
