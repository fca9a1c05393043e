-- Letters to investors, in their author's name, and what became of them.

-- Sends letters whole or not at all: each with its line among the round's letters and among what happened. An update is one
-- letter to many; of those, the ones who can't be written to are left out, and named.
--   p_letters  [{"investor_id", "text", "mail": as writeMail gives it}]
--   p_update   its subject and text, as they were written for all
create or replace function public.capitra_send_letters(
  p_workspace_id uuid, p_author_id uuid, p_letters jsonb, p_update jsonb default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_id uuid;
  v_update_id uuid;
  v_round_id uuid;
  v_left text[] := '{}';
  v_sent int := 0;
begin
  if not exists (
    select from public.workspace_members where workspace_id = p_workspace_id and user_id = p_author_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception 'Whoever this would be sent for may not write for the workspace any more.' using errcode = 'PT403';
  end if;
  for v in
    select i.*, l -> 'mail' as mail, l ->> 'text' as body, trim(i.email) as address
    from jsonb_array_elements(p_letters) l join public.capitra_investors i on i.id = (l ->> 'investor_id')::uuid
    where i.workspace_id = p_workspace_id and i.deleted_at is null
  loop
    if coalesce(v.address, '') = '' or app.is_suppressed(p_workspace_id, v.address) then
      if p_update is null then
        raise exception '% can’t be written to: there is no address, its mail came back, or its owner asked for no more.', v.name
          using errcode = 'PT422';
      end if;
      v_left := v_left || v.name;
      continue;
    end if;
    if p_update is not null and v_update_id is null then
      insert into public.capitra_updates (workspace_id, round_id, subject, body, created_by)
      values (p_workspace_id, v.round_id, p_update ->> 'subject', p_update ->> 'text', p_author_id) returning id into v_update_id;
    end if;
    v_round_id := v.round_id;
    perform public.count_letter(v.address, p_author_id, p_workspace_id, 'investor ' || v.id);
    v_id := app.send_letter('capitra', p_workspace_id, v.address, v.mail);
    insert into public.capitra_letters
      (id, workspace_id, round_id, investor_id, update_id, sent_by, to_email, subject, body, opens, clicks, replies)
    values (v_id, p_workspace_id, v.round_id, v.id, v_update_id, p_author_id, v.address, v.mail ->> 'subject', v.body,
      case when v.mail -> 'counts_opens' = 'true' then 0 end, case when v.mail -> 'counts_opens' = 'true' then 0 end,
      case when v.mail -> 'counts_replies' = 'true' then 0 end);
    insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, summary, date, details, created_by)
    values (p_workspace_id, v.round_id, v.id, 'email_sent', left(v.mail ->> 'subject', 1000), v.body, app.workspace_day(p_workspace_id),
      jsonb_strip_nulls(jsonb_build_object('letter', v_id, 'update', v_update_id)), p_author_id);
    v_sent := v_sent + 1;
  end loop;
  if v_sent = 0 then
    raise exception 'None of them can be written to: there is no address, their mail came back, or they asked for no more.'
      using errcode = 'PT422';
  end if;
  -- Whoever is written to for the first time has moved on.
  update public.capitra_investors set stage = 'outreach_sent'
  where id in (select investor_id from public.capitra_letters where round_id = v_round_id and created_at = now())
    and stage in ('identified', 'researched');
  return jsonb_build_object('sent', v_sent, 'left_out', v_left, 'update_id', v_update_id);
end $$;
select app.offer('public.capitra_send_letters(uuid,uuid,jsonb,jsonb)', 'service_role');

-- What became of letters. An answer is a contact, and ends what was written by itself.
create or replace function app.capitra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_letter public.capitra_letters;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, e ->> 'error' as error, e ->> 'text' as text,
      least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at
    from jsonb_array_elements(p_events) e
  loop
    select * into v_letter from public.capitra_letters where id = v.id for update;
    continue when v_letter.id is null;
    v_is_first := case v.event when 'opened' then coalesce(v_letter.opens, 0) = 0 when 'replied' then coalesce(v_letter.replies, 0) = 0 end;
    update public.capitra_letters set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.event when 'opened' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.event when 'clicked' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.event when 'replied' then coalesce(replies, 0) + 1 else replies end,
      opened_at = case v.event when 'opened' then coalesce(opened_at, v.at) else opened_at end,
      replied_at = case v.event when 'replied' then coalesce(replied_at, v.at) else replied_at end
    where id = v.id;
    select * into v_investor from public.capitra_investors where id = v_letter.investor_id and deleted_at is null;
    continue when v_investor.id is null;
    if v.event = 'replied' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, summary, date, details)
      values (v_letter.workspace_id, v_letter.round_id, v_letter.investor_id, 'email_received', left('Answered: ' || v_letter.subject, 1000),
        left(coalesce(v.text, ''), 50000),
        (v.at at time zone app.workspace_zone(v_letter.workspace_id))::date, jsonb_build_object('letter', v.id));
    end if;
    if v.event in ('replied', 'bounced', 'left', 'complained') then perform app.capitra_end_runs(v_investor.id); end if;
    if v_is_first then
      perform app.happened(v_investor, case v.event when 'opened' then 'email_opened' else 'email_replied' end,
        case v.event when 'replied' then array[app.first_here(v_letter.workspace_id, v_letter.sent_by)] end,
        jsonb_build_object('by', v_investor.name, 'notice', v_investor.name || ' answered', 'message', v_letter.subject));
    elsif v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
      perform app.notify(v_investor, 'email_failed', array[app.first_here(v_letter.workspace_id, v_letter.sent_by)], jsonb_build_object('severity', 'warning',
        'notice', format('Your letter to %s did not arrive', v_investor.name), 'message', v_letter.subject));
    end if;
  end loop;
end $$;

-- Sequences and automations that still run for somebody, with the letters of theirs that wait for their turn.
create or replace function app.capitra_end_runs(p_investor_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.due_work set status = 'done'
  where kind = 'capitra-letter' and status = 'waiting' and payload ->> 'investor_id' = p_investor_id::text;
  update public.rule_runs r set status = 'ended'
  where record_id = p_investor_id and status = 'active'
    and exists (select from public.rules where id = r.rule_id and app in ('capitra', 'capitra/sequences'))
$$;

-- What was sent and answered stands as it was, beneath its author's name. What somebody thinks of it can be added.
create or replace function app.capitra_keep_letter() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('anon', 'authenticated') and (tg_op = 'DELETE'
    or (new.investor_id, new.type, new.title, new.summary, new.date, new.status, new.details -> 'letter')
      is distinct from (old.investor_id, old.type, old.title, old.summary, old.date, old.status, old.details -> 'letter'))
  then
    raise exception 'Letters stay as they were sent.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;
