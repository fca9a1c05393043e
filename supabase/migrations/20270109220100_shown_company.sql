-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.company_name(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select name from public.workspaces where id = p_workspace_id and (is_named or name not like '% Workspace')
$$;

create or replace function public.deckora_shown_deck(p_presentation_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', d.id, 'workspace_id', d.workspace_id, 'title', d.title,
    'company', app.company_name(d.workspace_id), 'theme', d.theme, 'slides', (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'elements', elements, 'background', background, 'transition', transition)
      order by position, id), '[]')
    from public.deckora_slides where presentation_id = d.id))
  from public.deckora_presentations d where d.id = p_presentation_id and d.deleted_at is null
$$;

select app.offer('public.deckora_shown_deck(uuid)', 'service_role');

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
    'company', coalesce(app.offerly_setting(v_link.workspace_id, 'page.company'), app.company_name(v_link.workspace_id), ''),
    'accent', app.offerly_setting(v_link.workspace_id, 'page.accent'),
    'footer', app.offerly_setting(v_link.workspace_id, 'page.footer'),
    'sections', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', published_title, 'body', published_body) order by position, id), '[]')
      from public.offerly_content_sections
      where workspace_id = v_link.workspace_id and page = v_link.target and status = 'published'
        and coalesce(publish_at <= now(), true) and coalesce(expire_at > now(), true)));
end $$;

select app.offer('public.offerly_open_page(uuid,text,text,text)', 'service_role');

create or replace function public.slatewell_shown_board(p_slug text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', b.id, 'workspace_id', b.workspace_id, 'title', b.title, 'company', app.company_name(b.workspace_id),
    'background', b.background, 'is_sketchy', b.is_sketchy,
    'elements', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'type', type, 'x', x, 'y', y, 'width', width, 'height', height,
        'rotation', rotation, 'style', style, 'content', content - 'tags') order by z_index, id), '[]')
      from public.slatewell_elements where board_id = b.id and is_visible),
    'connectors', (
      select coalesce(jsonb_agg(to_jsonb(c) - 'board_id' - 'created_at' order by created_at, id), '[]')
      from public.slatewell_connectors c where board_id = b.id))
  from public.slatewell_boards b
  where b.public_slug = p_slug and b.is_public and b.deleted_at is null and coalesce(b.public_until > now(), true)
$$;

select app.offer('public.slatewell_shown_board(text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
