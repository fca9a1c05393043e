-- One mail about a deal, in its author's name: the letter, its line among the deal's mails, and the activity.
create or replace function app.dealwright_write_mail(
  p_deal public.dealwright_deals, p_author_id uuid, p_to text, p_mail jsonb, p_template text
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := trim(p_to);
  v_id uuid;
begin
  if coalesce(v_to, '') !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address.' using errcode = 'PT422';
  elsif p_author_id is null then
    raise exception 'Nobody answers for this rule’s mails yet. Switch it off and on again to send them in your name.' using errcode = '42501';
  elsif app.is_suppressed(p_deal.workspace_id, v_to) then
    raise exception 'This address can’t be written to: its mail came back, or its owner asked for no more.' using errcode = 'PT422';
  elsif not exists (
    select from public.workspace_members where workspace_id = p_deal.workspace_id and user_id = p_author_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception 'Whoever this would be sent for may not write for the workspace any more.' using errcode = '42501';
  end if;
  perform public.count_letter(v_to, p_author_id, p_deal.workspace_id, 'deal ' || p_deal.id);
  v_id := app.send_letter('dealwright', p_deal.workspace_id, v_to, p_mail);
  insert into public.dealwright_email_sends (id, workspace_id, deal_id, contact_id, sent_by, to_email, subject, template_name, opens, clicks, replies)
  values (v_id, p_deal.workspace_id, p_deal.id, p_deal.contact_id, p_author_id, v_to, p_mail ->> 'subject', p_template,
    case when p_mail -> 'counts_opens' = 'true' then 0 end, case when p_mail -> 'counts_opens' = 'true' then 0 end,
    case when p_mail -> 'counts_replies' = 'true' then 0 end);
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  values (p_deal.workspace_id, p_deal.id, 'email', left('Email: ' || (p_mail ->> 'subject'), 1000),
    format(E'To: %s\n\n%s', v_to, p_mail ->> 'plain'), now(), p_author_id);
  perform app.dealwright_count_engagement(p_deal.id);
  return v_id;
end $$;

create or replace function public.dealwright_send_email(
  p_workspace_id uuid, p_deal_id uuid, p_author_id uuid, p_to text, p_mail jsonb, p_template text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_deal public.dealwright_deals;
begin
  select * into v_deal from public.dealwright_deals
  where id = app.dealwright_current('public.dealwright_deals', p_deal_id, p_workspace_id) and workspace_id = p_workspace_id and deleted_at is null;
  if v_deal.id is null then raise exception 'This deal is no longer there.' using errcode = 'PT404'; end if;
  return app.dealwright_write_mail(v_deal, p_author_id, p_to, p_mail, p_template);
end $$;
select app.offer('public.dealwright_send_email(uuid,uuid,uuid,text,jsonb,text)', 'service_role');

-- Why an address can't be written to, or null.
create or replace function public.dealwright_suppression(p_workspace_id uuid, p_email text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  return (
    select jsonb_build_object('reason', reason, 'at', created_at) from public.heraldo_suppressions
    where workspace_id = p_workspace_id and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', lower(trim(p_email))), ('domain', split_part(lower(trim(p_email)), '@', 2)))
    order by created_at desc limit 1);
end $$;
select app.offer('public.dealwright_suppression(uuid,text)', 'authenticated');

-- What became of letters.
create or replace function app.dealwright_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_send public.dealwright_email_sends;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e ->> 'error' as error,
      case when e ->> 'event' = 'opened' then 'open' when e ->> 'event' = 'clicked' then 'click' when e ->> 'event' = 'replied' then 'reply'
        when e ->> 'event' = 'bounced' or e ->> 'event' = 'failed' and e ? 'bounce' then 'bounce'
        when e ->> 'event' in ('left', 'complained') then 'unsubscribe' end as type,
      jsonb_strip_nulls(jsonb_build_object('url', e ->> 'url')) as metadata
    from jsonb_array_elements(p_events) e
  loop
    update public.dealwright_email_sends set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.type when 'open' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.type when 'click' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.type when 'reply' then coalesce(replies, 0) + 1 else replies end,
      last_open_at = case v.type when 'open' then greatest(last_open_at, v.at) else last_open_at end
    where id = v.id returning * into v_send;
    continue when v_send.id is null;
    if v.type is not null then
      insert into public.dealwright_email_events (workspace_id, email_send_id, sent_by, event_type, metadata, created_at)
      values (v_send.workspace_id, v_send.id, v_send.sent_by, v.type, v.metadata, v.at);
    end if;
    if v.type in ('reply', 'bounce', 'unsubscribe') then perform app.dealwright_end_runs(v_send.deal_id, 'sequence'); end if;
    if v.type in ('reply', 'bounce') or v.event in ('failed', 'uncertain', 'dropped') then
      perform app.dealwright_notify(v_send.deal_id, case v.type when 'reply' then 'reply' else 'failed' end, v_send.sent_by,
        case v.type when 'reply' then 'Email reply received' else 'An e-mail did not arrive' end,
        format('%s: %s', v_send.to_email, v_send.subject));
    end if;
    perform app.dealwright_count_engagement(v_send.deal_id);
  end loop;
end $$;

create or replace function app.dealwright_count_engagement(p_deal_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.dealwright_deal_engagement as g (deal_id, workspace_id, score, emails_sent, emails_opened, emails_clicked, emails_replied,
    last_open_at, last_click_at, last_reply_at, updated_at)
  -- Half for being read, the rest for what readers do about it.
  select d.id, d.workspace_id, least(100, round(coalesce(
      50.0 * coalesce(opened, 0) / nullif(sent, 0) + least(20, 40.0 * coalesce(clicked, 0) / nullif(sent, 0))
      + least(30, 90.0 * coalesce(replied, 0) / nullif(sent, 0)), 0)))::int,
    sent, opened, clicked, replied, last_open, last_click, last_reply, now()
  from public.dealwright_deals d cross join lateral (
    select count(*)::int as sent, sum((opens > 0)::int)::int as opened, sum((clicks > 0)::int)::int as clicked, sum(replies)::int as replied
    from public.dealwright_email_sends where deal_id = d.id) s
  cross join lateral (
    select max(e.created_at) filter (where event_type = 'open') as last_open, max(e.created_at) filter (where event_type = 'click') as last_click,
      max(e.created_at) filter (where event_type = 'reply') as last_reply
    from public.dealwright_email_events e join public.dealwright_email_sends m on m.id = e.email_send_id where m.deal_id = d.id) t
  where d.id = p_deal_id and (sent > 0 or exists (select from public.dealwright_deal_engagement where deal_id = d.id))
  on conflict (deal_id) do update set score = excluded.score, emails_sent = excluded.emails_sent, emails_opened = excluded.emails_opened,
    emails_clicked = excluded.emails_clicked, emails_replied = excluded.emails_replied, last_open_at = excluded.last_open_at,
    last_click_at = excluded.last_click_at, last_reply_at = excluded.last_reply_at, updated_at = now()
$$;

