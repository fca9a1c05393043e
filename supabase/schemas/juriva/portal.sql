-- How a matter shows to its client: in the house, and on the page behind the client's own link.

create or replace function app.juriva_shown_matter(p_matter public.juriva_matters) returns jsonb
language sql stable security definer set search_path = '' as $$
  with steps as (select title, done_at, starts_on, position, created_at from public.juriva_events where matter_id = p_matter.id and event_type = 'milestone' and for_client)
  select jsonb_build_object(
    'id', p_matter.id, 'title', p_matter.title, 'number', p_matter.matter_number, 'practice', p_matter.practice_area, 'status', p_matter.status,
    'attorney', app.person_label(p_matter.responsible_id), 'description', coalesce(p_matter.client_summary, ''),
    'progress', (select case when p_matter.status = 'closed' then 100 else coalesce(round(100.0 * count(done_at) / nullif(count(*), 0)), 0) end from steps),
    'milestones', (select coalesce(jsonb_agg(jsonb_build_object('label', title, 'done', done_at is not null) order by position, starts_on, created_at), '[]') from steps),
    'nextDeadline', (select starts_on from public.juriva_events
      where matter_id = p_matter.id and for_client and done_at is null and due_at > now()
        and (p_matter.status <> 'closed' or created_at >= p_matter.closed_on::timestamp at time zone zone) order by due_at, id limit 1),
    'lastUpdate', greatest(p_matter.updated_at, (select max(updated_at) from public.juriva_events where matter_id = p_matter.id and for_client)))
$$;

-- The latest first, those that are open before the closed ones.
create or replace function public.juriva_portal(p_workspace_id uuid, p_search text default '', p_from int default 0) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(app.juriva_shown_matter(m) order by m.status = 'closed', m.updated_at desc, m.id), '[]') from (
    select * from public.juriva_matters
    where workspace_id = p_workspace_id
      and concat_ws(' ', title, matter_number, client) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
    order by status = 'closed', updated_at desc, id offset greatest(p_from, 0) limit 50) m
$$;
select app.offer('public.juriva_portal(uuid,text,int)', 'authenticated');

create or replace function public.juriva_shown(p_matter_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select app.juriva_shown_matter(m) from public.juriva_matters m where id = p_matter_id
$$;
select app.offer('public.juriva_shown(uuid)', 'authenticated');

-- One for each person and matter; opening it anew ends what was revoked.
create or replace function app.juriva_client_link(p_matter_id uuid, p_email text, p_name text) returns uuid
language sql security definer set search_path = '' as $$
  insert into public.juriva_client_links as l (workspace_id, matter_id, email, name)
  select workspace_id, id, lower(trim(p_email)), nullif(trim(p_name), '') from public.juriva_matters where id = p_matter_id
  on conflict (matter_id, email) do update set is_active = true, name = coalesce(excluded.name, l.name) returning id
$$;

create or replace function public.juriva_invite_client(p_matter_id uuid, p_email text, p_name text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if not exists (select from public.juriva_matters where id = p_matter_id and workspace_id = any (app.my_agreement_workspaces())) then
    raise exception 'This matter is not yours to show, or it no longer exists.' using errcode = '42501';
  elsif not app.is_address(coalesce(trim(p_email), '')) then
    raise exception 'Write the address like name@example.com.' using errcode = '23514', detail = 'email';
  end if;
  v_id := app.juriva_client_link(p_matter_id, p_email, p_name);
  perform public.schedule_work('juriva-tell-client', jsonb_build_object('link_id', v_id, 'sender_id', auth.uid()));
  return v_id;
end $$;
select app.offer('public.juriva_invite_client(uuid,text,text)', 'authenticated');

-- The practice as its clients know it.
create or replace function public.juriva_firm(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(trim(app.juriva_setting(p_workspace_id, 'portal.name')), ''), (select name from public.workspaces where id = p_workspace_id))
$$;
select app.offer('public.juriva_firm(uuid)', 'service_role');

-- What a client sees: their matter, and what was written to them. Nothing else of it leaves the house.
create or replace function public.juriva_client_page(p_link_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_matter public.juriva_matters;
begin
  update public.juriva_client_links set seen_at = now() where id = p_link_id and is_active returning * into v_link;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return null; end if;
  return jsonb_build_object(
    'firm', public.juriva_firm(v_link.workspace_id),
    'name', v_link.name, 'matter', app.juriva_shown_matter(v_matter),
    'threads', (
      select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'subject', t.subject, 'messages', (
        select jsonb_agg(jsonb_build_object('id', m.id, 'sender', m.sender_name, 'content', m.body, 'time', m.created_at, 'isOwn', m.sender_email is not null) order by m.created_at, m.id)
        from public.juriva_messages m where m.thread_id = t.id)) order by t.last_at desc, t.id), '[]')
      from public.juriva_threads t where t.matter_id = v_link.matter_id and t.channel = 'client' and t.recipient_email = v_link.email));
end $$;
select app.offer('public.juriva_client_page(uuid)', 'service_role');

-- Without a thread it begins one.
create or replace function public.juriva_client_writes(p_link_id uuid, p_thread_id uuid, p_body text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_thread public.juriva_threads;
  v_matter public.juriva_matters;
begin
  select * into v_link from public.juriva_client_links where id = p_link_id and is_active;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return false; end if;
  -- Where the reply got lost on the way, people press "Send" again.
  if exists (
    select from public.juriva_threads t join public.juriva_messages m on m.thread_id = t.id and m.created_at = t.last_at
    where t.matter_id = v_matter.id and t.channel = 'client' and t.recipient_email = v_link.email and t.id = coalesce(p_thread_id, t.id)
      and m.sender_id is null and m.body = trim(p_body, E' \r\n\t') and m.created_at > now() - interval '1 hour'
  ) then return true; end if;
  if p_thread_id is null then
    insert into public.juriva_threads (workspace_id, matter_id, subject, channel, recipient_name, recipient_email, participants)
    values (v_link.workspace_id, v_link.matter_id, left(regexp_replace(trim(p_body), '\s+', ' ', 'g'), 80), 'client', v_link.name, v_link.email,
      array_remove(array[v_matter.responsible_id, v_link.created_by], null)) returning * into v_thread;
  else
    select * into v_thread from public.juriva_threads
    where id = p_thread_id and matter_id = v_link.matter_id and channel = 'client' and recipient_email = v_link.email for update;
    if v_thread.id is null then return false; end if;
  end if;
  perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(v_link.name, v_link.email), 'sender_email', v_link.email, 'body', p_body));
  return true;
end $$;
select app.offer('public.juriva_client_writes(uuid,uuid,text)', 'service_role');
