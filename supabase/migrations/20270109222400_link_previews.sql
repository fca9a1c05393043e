-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.working_link(p_kind text, p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select link from public.find_outside_link(p_kind, p_token) link where coalesce((link ->> 'expires_at')::timestamptz > now(), link is not null)
$$;

create or replace function public.dealwright_introduce(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'title', 'company', app.company_name(d.workspace_id))
  from app.working_link('proposal', p_token) link join public.dealwright_deals d on d.id = (link ->> 'deal_id')::uuid
  where link ->> 'status' = 'active' and d.deleted_at is null
$$;

select app.offer('public.dealwright_introduce(text)', 'service_role');

create or replace function public.deckora_introduce(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', d.title, 'company', app.company_name(d.workspace_id))
  from app.working_link('deck', p_token) link join public.deckora_presentations d on d.id = (link ->> 'presentation_id')::uuid
  where link ->> 'email' is null and d.deleted_at is null
$$;

select app.offer('public.deckora_introduce(text)', 'service_role');

create or replace function public.heraldo_introduce(p_code text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', name, 'company', app.company_name(workspace_id)) from public.heraldo_landing_pages
  where code = p_code and status = 'published'
$$;

select app.offer('public.heraldo_introduce(text)', 'service_role');

create or replace function public.inquira_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', title, 'company', app.company_name(workspace_id)) from public.inquira_forms f
  where slug = p_slug and app.inquira_is_open(f)
$$;

select app.offer('public.inquira_introduce(text)', 'service_role');

create or replace function public.offerly_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'title', 'company', app.offerly_company((link ->> 'workspace_id')::uuid))
  from app.working_link('offerly', p_slug) link where link is not null
$$;

select app.offer('public.offerly_introduce(text)', 'service_role');

create or replace function public.sharewick_introduce_update(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'period_label', 'company', c.name)
  from app.working_link('investor-update', p_token) link join public.sharewick_companies c on c.id = (link ->> 'company_id')::uuid
$$;

select app.offer('public.sharewick_introduce_update(text)', 'service_role');

create or replace function public.slatewell_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', title, 'company', app.company_name(workspace_id)) from public.slatewell_boards
  where public_slug = p_slug and is_public and deleted_at is null and coalesce(public_until > now(), true)
$$;

select app.offer('public.slatewell_introduce(text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
