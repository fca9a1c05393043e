-- What people say of a template holds on when it leaves the marketplace, or a seller could shed bad ratings and open reports by
-- taking it off and back.
alter table public.patternly_template_ratings drop constraint patternly_template_ratings_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter table public.patternly_template_views drop constraint patternly_template_views_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter table public.patternly_abuse_reports drop constraint patternly_abuse_reports_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter policy report on public.patternly_abuse_reports with check (
  reporter_user_id = (select auth.uid()) and template_id in (select template_id from public.patternly_listings));

-- Who had a template open, and where they wrote. Each window tells of its own person alone.
create table public.patternly_session_events (
  id bigint generated always as identity primary key,
  template_id uuid not null,
  workspace_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  event_type text not null check (event_type in ('joined', 'left', 'section_lock', 'section_unlock', 'section_edit', 'save', 'version_create')),
  section_id text check (length(section_id) <= 100),
  payload jsonb not null default '{}' check (length(payload::text) <= 10000),
  created_at timestamptz not null default now(),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_session_events (template_id, created_at desc);
create index on public.patternly_session_events (user_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.patternly_facts(p_template public.patternly_templates) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_template.id, 'workspace_id', p_template.workspace_id, 'version', p_template.version, 'title', p_template.title,
    'language', p_template.primary_language, 'jurisdictions', to_jsonb(p_template.jurisdiction_codes), 'body', p_template.body_tiptap,
    'formats', to_jsonb(p_template.output_formats), 'is_personal', p_template.is_personal,
    'signers', case when p_template.signature_required then to_jsonb(p_template.signature_party_keys) end, 'variables', app.patternly_own_variables(p_template))
$$;

create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_visitor text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  if not app.let_visitor('patternly ' || p_link_id, p_visitor, 60) then
    raise exception 'Very many documents come from one place.' using errcode = 'PT429';
  end if;
  update public.patternly_public_links set use_count = use_count + 1
  where id = p_link_id and is_active and coalesce(expires_at > now(), true) and coalesce(use_count < max_uses, true) returning * into v;
  if v.id is null then return null; end if;
  insert into public.patternly_generated_documents (workspace_id, template_id, template_version, template_title, title, language, jurisdiction_codes,
    body_tiptap, body_text, context_values, output_format, is_personal, signature_required, signature_parties, created_by)
  select v.workspace_id, t.id, t.version, t.title, left(p_document ->> 'title', 500), t.primary_language, t.jurisdiction_codes, p_document -> 'body',
    p_document ->> 'text', p_document -> 'values', v.output_format, t.is_personal, jsonb_array_length(app.list(p_document -> 'parties')) > 0,
    app.list(p_document -> 'parties'), null
  from public.patternly_templates t where t.id = v.template_id returning id into v_document_id;
  insert into public.patternly_public_link_submissions (link_id, submitter_name, submitter_email, status, generated_document_id)
  values (v.id, nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'completed', v_document_id);
  perform app.happened(v, 'used', array[v.created_by], jsonb_build_object('by', coalesce(nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'A visitor'),
    'notice', 'Somebody has filled in your template'));
  return v_document_id;
end $$;

select app.offer('public.use_patternly_link(uuid,text,text,text,jsonb)', 'service_role');

create or replace function public.withdraw_patternly_listing(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.patternly_templates;
begin
  delete from public.patternly_listings where template_id = p_template_id and workspace_id is not null
    and (workspace_id = any (app.my_workspaces('admin')) or app.is_curator());
  if not found then raise exception 'Only an admin of its workspace takes a template off the marketplace.' using errcode = '42501'; end if;
  update public.patternly_templates set is_published = false where id = p_template_id returning * into v;
  if v.workspace_id = any (app.my_workspaces('admin')) then return; end if;
  insert into public.patternly_moderation_decisions (subject_type, subject_id, template_id, decision, decided_by)
  values ('listing', v.id, v.id, 'withdrawn', auth.uid());
  -- Whoever sells it would only wonder why nobody buys any more.
  perform app.happened(v, 'publishing_ended', array(
    select user_id from public.workspace_members where workspace_id = v.workspace_id and role in ('owner', 'admin')),
    jsonb_build_object('by', 'The marketplace', 'notice', format('“%s” was taken off the marketplace', v.title)));
end $$;

select app.offer('public.withdraw_patternly_listing(uuid)', 'authenticated');

create or replace function public.patternly_view_series(p_template_id uuid, p_days int default 30) returns table (date date, views int)
language sql stable security definer set search_path = '' as $$
  with today as (select (now() at time zone 'UTC')::date as day)
  select d::date, (select count(*)::int from public.patternly_template_views where template_id = p_template_id and viewed_at = d::date)
  from today cross join generate_series(day - (least(greatest(p_days, 1), 366) - 1), day, interval '1 day') d
  where exists (select from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces())) order by 1
$$;

select app.offer('public.patternly_view_series(uuid,integer)', 'authenticated');

create or replace function public.patternly_reports() returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(r) || jsonb_build_object('title', coalesce(l.title, q.listing ->> 'title', ''),
    'publisher', coalesce(l.publisher, q.listing ->> 'publisher', ''), 'is_listed', l.template_id is not null)
    order by r.status = 'open' desc, r.created_at desc, r.id), '[]')
  from (select * from public.patternly_abuse_reports order by status = 'open' desc, created_at desc, id limit 200) r
  left join public.patternly_listings l using (template_id)
  left join lateral (select listing from public.patternly_publish_requests
    where template_id = r.template_id and status = 'approved' order by reviewed_at desc limit 1) q on true
  where app.is_curator()
$$;

select app.offer('public.patternly_reports()', 'authenticated');

create or replace function app.patternly_notice_kind(p_event text) returns text language sql immutable set search_path = '' as $$
  select case
    when p_event = 'approval_requested' then 'review_requested'
    when p_event like 'approv%' or p_event in ('rejected', 'changes_requested') then 'review_decided'
    when p_event in ('completed', 'failed') then 'list_finished'
    when p_event in ('published', 'publishing_refused', 'publishing_ended') then 'published'
    else p_event end
$$;

create or replace function app.patternly_forget_sessions() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.patternly_session_events where template_id in (select template_id from added) and created_at < now() - interval '30 days';
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- A template that comes back has the figures that it had.
create trigger count after insert on public.patternly_listings for each row execute function app.patternly_count();

select app.lock_table('public.patternly_session_events');
revoke insert, update, delete on public.patternly_session_events from authenticated;
grant insert (template_id, workspace_id, event_type, section_id, payload) on public.patternly_session_events to authenticated;
create policy read on public.patternly_session_events for select to authenticated using (workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy tell on public.patternly_session_events for insert to authenticated with check (
  workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) and user_id = (select auth.uid()));
create trigger forget after insert on public.patternly_session_events referencing new table as added
  for each statement execute function app.patternly_forget_sessions();
