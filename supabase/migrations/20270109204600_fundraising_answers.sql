-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
    -- Somebody on holiday has answered nothing.
    where not coalesce((e ->> 'is_automatic')::boolean and e ->> 'event' = 'replied', false)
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
        case v.event when 'replied' then array[v_letter.sent_by] end,
        jsonb_build_object('by', v_investor.name, 'notice', v_investor.name || ' answered', 'message', v_letter.subject));
    elsif v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
      perform app.notify(v_investor, 'email_failed', array[v_letter.sent_by], jsonb_build_object('severity', 'warning',
        'notice', format('Your letter to %s did not arrive', v_investor.name), 'message', v_letter.subject));
    end if;
  end loop;
end $$;
set check_function_bodies = on;
-- End of the functions.
