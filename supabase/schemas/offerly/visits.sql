-- What visitors get by a link, and what is kept of their visit.

-- A setting of the workspace's pages, as text.
create or replace function app.offerly_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select nullif(trim(value #>> '{}'), '') from public.offerly_settings where workspace_id = p_workspace_id and key = p_key
$$;

create or replace function app.offerly_company(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(app.offerly_setting(p_workspace_id, 'page.company'), app.company_name(p_workspace_id), '')
$$;

-- What a message with a link says of it, before anybody has opened it.
create or replace function public.offerly_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'title', 'company', app.offerly_company((link ->> 'workspace_id')::uuid))
  from app.working_link('offerly', p_slug) link where link is not null
$$;
select app.offer('public.offerly_introduce(text)', 'service_role');

-- The page behind a link as it is published at this moment, and nothing else. Each reading is a visit, but not that of a
-- colleague, who comes without a name for visitors.
create or replace function public.offerly_open_page(p_link_id uuid, p_visitor text, p_session text default null, p_referrer text default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.offerly_shared_links;
  v_view_id uuid;
begin
  select * into strict v_link from public.offerly_shared_links where id = p_link_id;
  if p_visitor <> '' and app.let_visitor('offerly ' || v_link.id, p_visitor) then
    insert into public.offerly_page_views (workspace_id, link_id, page, session_id, referrer)
    values (v_link.workspace_id, v_link.id, v_link.target, nullif(p_session, ''), nullif(p_referrer, '')) returning id into v_view_id;
    if not exists (select from public.offerly_page_views where link_id = v_link.id and id <> v_view_id) then
      perform app.happened(v_link, 'opened', array[v_link.created_by], '{"by": "A visitor", "notice": "Your link was opened for the first time"}');
    end if;
  end if;
  return jsonb_build_object(
    'title', v_link.title,
    'view', v_view_id,
    'company', app.offerly_company(v_link.workspace_id),
    'accent', app.offerly_setting(v_link.workspace_id, 'page.accent'),
    'footer', app.offerly_setting(v_link.workspace_id, 'page.footer'),
    'sections', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', published_title, 'body', published_body) order by position, id), '[]')
      from public.offerly_content_sections
      where workspace_id = v_link.workspace_id and page = v_link.target and status = 'published'
        and coalesce(publish_at <= now(), true) and coalesce(expire_at > now(), true)));
end $$;
select app.offer('public.offerly_open_page(uuid,text,text,text)', 'service_role');

-- For how many seconds a visitor has had each section in front so far. Nobody reads for longer than the page has been open.
create or replace function public.offerly_note_reading(p_link_id uuid, p_view_id uuid, p_seconds jsonb) returns void
language sql security definer set search_path = '' as $$
  update public.offerly_page_views v set reading = r.reading, seconds = r.total
  from (
    select jsonb_object_agg(s.id, n) as reading, least(sum(n), max(open_for)) as total
    from public.offerly_page_views w
      cross join lateral (select extract(epoch from now() - w.created_at)::int as open_for) o
      cross join jsonb_each_text(p_seconds) e
      join public.offerly_content_sections s on s.id = app.as_id(e.key) and s.workspace_id = w.workspace_id and s.page = w.page
      cross join lateral (select least(e.value::numeric, open_for)::int as n) t
    where w.id = p_view_id and w.link_id = p_link_id and w.created_at > now() - interval '1 day'
  ) r
  where v.id = p_view_id and r.total > v.seconds
$$;
select app.offer('public.offerly_note_reading(uuid,uuid,jsonb)', 'service_role');

create or replace function public.offerly_note_download(p_link_id uuid, p_visitor text, p_format text) returns void
language sql security definer set search_path = '' as $$
  insert into public.offerly_downloads (workspace_id, link_id, document_name, format)
  select workspace_id, id, title, p_format from public.offerly_shared_links
  where id = p_link_id and app.let_visitor('offerly ' || p_link_id || ' saved', p_visitor, 60)
$$;
select app.offer('public.offerly_note_download(uuid,text,text)', 'service_role');

create or replace function app.offerly_tell_of_link() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif old.is_active and not new.is_active then
    perform app.happened(new, 'ended');
  end if;
  return null;
end $$;
