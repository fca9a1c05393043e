-- A proposal for whoever gets its link. It shows the deal as it is now; what is changed later doesn't reach it.
create or replace function public.dealwright_share_deal(
  p_deal_id uuid, p_title text, p_description text, p_branding jsonb, p_settings jsonb, p_attachment_ids uuid[], p_expires_at timestamptz
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.dealwright_deals;
  v_token text;
begin
  select * into v from public.dealwright_deals where id = p_deal_id and deleted_at is null;
  perform app.dealwright_require(v.workspace_id, 'editor');
  -- The customer's browser shows them as they are: a picture that comes along, and a colour.
  if coalesce(p_branding ->> 'logoUrl', '') !~ '^(data:image/png;base64,[A-Za-z0-9+/=]+)?$' or length(p_branding ->> 'logoUrl') > 200000 then
    raise exception 'This logo can’t be used. Choose a smaller picture.' using errcode = 'PT422';
  elsif coalesce(p_branding ->> 'accentColor', '#14b8a6') !~ '^#[0-9a-fA-F]{6}$' then
    raise exception 'This is no colour.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_deal_shares (workspace_id, deal_id, title, description, branding, settings, expires_at, deal_snapshot)
  select v.workspace_id, v.id, coalesce(nullif(trim(p_title), ''), v.title || ' — Proposal'), coalesce(p_description, ''),
    jsonb_build_object('companyName', coalesce(v.company_name, ''), 'logoUrl', '', 'accentColor', '#14b8a6') || coalesce(p_branding, '{}'),
    '{"showValue": true, "showTimeline": true, "showDocuments": true, "requireApproval": false, "allowComments": true}' || coalesce(p_settings, '{}'),
    p_expires_at, jsonb_build_object(
      'deal', jsonb_build_object('title', v.title, 'value', v.value, 'currency', v.currency, 'contactName', coalesce(v.contact_name, ''),
        'contactEmail', coalesce(v.contact_email, ''), 'companyName', coalesce(v.company_name, ''), 'probability', v.probability,
        'expectedCloseDate', coalesce(v.expected_close_date::text, ''), 'createdAt', v.created_at, 'notes', coalesce(v.notes, ''),
        'labels', v.labels, 'priority', v.priority, 'outcome', v.outcome),
      'stage', (select jsonb_build_object('name', name, 'color', color, 'order', position) from public.dealwright_stages where id = v.stage_id),
      'stages', (select jsonb_agg(jsonb_build_object('name', name, 'color', color, 'order', position) order by position)
        from public.dealwright_stages where pipeline_id = v.pipeline_id),
      'recentActivities', (select coalesce(jsonb_agg(jsonb_build_object('type', type, 'title', title, 'scheduledAt', scheduled_at) order by scheduled_at desc), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type <> 'stage_change'
          order by scheduled_at desc limit 20) a),
      'nextSteps', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'description', description, 'dueDate', scheduled_at, 'completed', false) order by scheduled_at), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type = 'task' and completed_at is null
          order by scheduled_at limit 10) a),
      'documents', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', file_name, 'size', file_size, 'key', file_key) order by created_at), '[]')
        from public.dealwright_deal_attachments where deal_id = v.id and id = any (p_attachment_ids)))
  returning share_token into v_token;
  return v_token;
end $$;
select app.offer('public.dealwright_share_deal(uuid,text,text,jsonb,jsonb,uuid[],timestamptz)', 'authenticated');

-- What the customer sees: only what its sender ticked leaves the server.
create or replace function app.dealwright_shown(p_share public.dealwright_deal_shares) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'title', p_share.title, 'description', p_share.description,
    'sender', (select nullif(display_name, '') from public.profiles where user_id = p_share.created_by),
    'companyName', p_share.branding ->> 'companyName', 'logoUrl', p_share.branding ->> 'logoUrl', 'accentColor', p_share.branding ->> 'accentColor',
    'value', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,value}' end,
    'currency', case when s -> 'showValue' = 'true' then p_share.deal_snapshot #> '{deal,currency}' end,
    'closeDate', case when s -> 'showTimeline' = 'true' then nullif(p_share.deal_snapshot #>> '{deal,expectedCloseDate}', '') end,
    'nextSteps', case when s -> 'showTimeline' = 'true' then (
      select jsonb_agg(jsonb_build_object('title', n ->> 'title', 'dueDate', n ->> 'dueDate')) from jsonb_array_elements(p_share.deal_snapshot -> 'nextSteps') n) end,
    'documents', case when s -> 'showDocuments' = 'true' then (
      select jsonb_agg(jsonb_build_object('id', d ->> 'id', 'name', d ->> 'name', 'size', d -> 'size')) from jsonb_array_elements(p_share.deal_snapshot -> 'documents') d) end,
    'asksForAnswer', s -> 'requireApproval' = 'true', 'takesComment', s -> 'allowComments' = 'true',
    'answer', case when p_share.approved_at is not null then 'approved' when p_share.rejected_at is not null then 'rejected' end,
    'answeredAt', coalesce(p_share.approved_at, p_share.rejected_at), 'answeredBy', p_share.approved_by))
  from (select p_share.settings as s) settings
$$;

create or replace function public.dealwright_open_share(p_share_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set view_count = view_count + 1, last_viewed_at = now()
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_deal_share_views (workspace_id, share_id) values (v_share.workspace_id, v_share.id);
  delete from public.dealwright_deal_share_views where id in (
    select id from public.dealwright_deal_share_views where share_id = p_share_id order by created_at desc offset 500);
  return app.dealwright_shown(v_share);
end $$;
select app.offer('public.dealwright_open_share(uuid)', 'service_role');

create or replace function public.dealwright_introduce(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'title', 'company', app.company_name(d.workspace_id))
  from app.working_link('proposal', p_token) link join public.dealwright_deals d on d.id = (link ->> 'deal_id')::uuid
  where link ->> 'status' = 'active' and d.deleted_at is null
$$;
select app.offer('public.dealwright_introduce(text)', 'service_role');

-- The customer's first answer holds.
create or replace function public.dealwright_answer_share(p_share_id uuid, p_name text, p_approves boolean, p_reason text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_share public.dealwright_deal_shares;
begin
  update public.dealwright_deal_shares set
    approved_at = case when p_approves then now() end, approved_by = case when p_approves then left(trim(p_name), 200) end,
    rejected_at = case when not p_approves then now() end,
    rejected_reason = case when not p_approves then nullif(left(trim(p_reason), 2000), '') end
  where id = p_share_id and status = 'active' and coalesce(expires_at > now(), true) and settings -> 'requireApproval' = 'true'
    and approved_at is null and rejected_at is null
  returning * into v_share;
  if v_share.id is null then return null; end if;
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (v_share.workspace_id, v_share.deal_id, 'note', case when p_approves then 'Proposal accepted' else 'Proposal declined' end,
    concat_ws(': ', left(trim(p_name), 200), nullif(left(trim(p_reason), 2000), '')), now(), null);
  perform app.dealwright_notify(v_share.deal_id, 'proposal', v_share.created_by,
    case when p_approves then 'Your proposal was accepted' else 'Your proposal was declined' end, v_share.title);
  return app.dealwright_shown(v_share);
end $$;
select app.offer('public.dealwright_answer_share(uuid,text,boolean,text)', 'service_role');
