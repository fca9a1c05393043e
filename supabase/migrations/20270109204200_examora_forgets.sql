-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.examora_forget_candidates() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.examora_candidates[];
begin
  for v in select array_agg(g::public.examora_candidates) from gone g where exists (select from public.workspaces where id = g.workspace_id) group by workspace_id
  loop perform app.happened(v, 'deleted'); end loop;
  update public.history h set record_title = 'A former candidate', details = '{}' from gone g
  where h.record_id = g.id and h.record_table = 'examora_candidates';
  return null;
end $$;

create or replace function app.examora_forget_invitations() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.history h set record_title = 'A former candidate · ' || g.assessment_title, details = '{}' from gone g
  where h.record_id = g.id and h.record_table = 'examora_invitations';
  return null;
end $$;

create or replace function public.examora_care() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_invitations[];
  i public.examora_invitations;
begin
  for v in
    with ended as (
      update public.examora_invitations set status = 'expired' where id in (
        select id from public.examora_invitations where status in ('sent', 'opened') and expires_at <= now() order by expires_at limit 2000) returning *)
    select array_agg(ended::public.examora_invitations) from ended group by workspace_id
  loop perform app.happened(v, 'expired'); end loop;
  update public.examora_requests r set status = 'expired' from public.examora_invitations n
  where n.id = r.invitation_id and r.status = 'pending' and n.status in ('completed', 'expired', 'revoked');

  -- Once, so many days before the end, and never right after the invitation itself.
  for i in
    select n.* from public.examora_invitations n
    where n.status in ('sent', 'opened') and n.expires_at between now() and now() + interval '31 days' and n.reminded_at is null
      and app.examora_setting(n.workspace_id, 'sendReminders') = 'true'
      and n.expires_at <= now() + coalesce(app.whole(app.examora_setting(n.workspace_id, 'reminderDays')), 3) * interval '1 day'
      and n.created_at < now() - interval '1 day' limit 1000 for update skip locked
  loop
    update public.examora_invitations set reminded_at = now() where id = i.id;
    insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, created_by)
    select i.workspace_id, i.candidate_id, i.id, 'reminder', l ->> 'subject', l ->> 'body', i.created_by
    from app.examora_letter(i.workspace_id, 'reminder') l where exists (select from public.examora_messages where invitation_id = i.id);
    perform app.happened(i, 'expiring', '{}', jsonb_build_object('assessment_id', i.assessment_id));
  end loop;
  perform app.wake_work('examora-letters', (select min(due_at) from public.examora_messages where status = 'scheduled'));

  -- A test without a limit ends once nobody has touched it for a month.
  perform app.examora_finish(id, 'time') from public.examora_invitations
  where status = 'started' and ends_at is null and seen_at < now() - interval '30 days';
  delete from public.examora_candidates where id in (
    select c.id from public.examora_settings s join public.examora_candidates c on c.workspace_id = s.workspace_id
    where s.settings ->> 'autoDeleteExpired' = 'true' and c.status <> 'hired'
      and not exists (select from public.examora_invitations where candidate_id = c.id and status = 'started')
      and greatest(c.updated_at, (select max(coalesce(completed_at, expires_at, created_at)) from public.examora_invitations where candidate_id = c.id))
        < now() - coalesce(app.whole(app.examora_setting(s.workspace_id, 'retentionDays')), 365) * interval '1 day' limit 200);
  perform app.wake_work('examora-end', (select min(ends_at) + interval '6 seconds' from public.examora_invitations where status = 'started'));
end $$;

select app.offer('public.examora_care()', 'service_role');
set check_function_bodies = on;
-- End of the functions.

-- Before "end_history", which closes the log of whoever is gone.
create trigger candidates_gone after delete on public.examora_candidates referencing old table as gone
  for each statement execute function app.examora_forget_candidates();
create trigger candidates_gone after delete on public.examora_invitations referencing old table as gone
  for each statement execute function app.examora_forget_invitations();
