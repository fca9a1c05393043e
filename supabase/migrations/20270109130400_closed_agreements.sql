-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_closed_documents() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.scrivana_documents d
  where d.is_personal and d.created_by is distinct from auth.uid()
    and d.workspace_id = any ((select app.my_workspaces())::uuid[]) and d.workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    and not exists (select from public.scrivana_approvals a where a.document_id = d.id and a.approver_id = auth.uid())
    and not exists (
      select from public.scrivana_recipients r where r.document_id = d.id and lower(r.email) = (select app.my_email()) and (select app.has_proven_address()))
    and not exists (select from public.inkseal_documents a where a.id = d.agreement_id and a.owner_id = auth.uid())
$$;

create or replace function app.my_closed_agreements() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.inkseal_documents d
  where d.is_personal and d.owner_id is distinct from auth.uid() and d.created_by is distinct from auth.uid()
    and d.workspace_id = any ((select app.my_workspaces())::uuid[]) and d.workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    -- Few stand in for anybody, and whether they do here takes its time to find out.
    and not (d.workspace_id in (select workspace_id from public.inkseal_delegations where lower(delegate_email) = (select app.my_email()))
      and app.stands_in(coalesce(d.owner_id, d.created_by), d.id))
    and not exists (
      select from public.inkseal_signers s where s.document_id = d.id and lower(s.email) = (select app.my_email()) and (select app.has_proven_address()))
    and not exists (
      select from public.inkseal_workflow_runs r join public.inkseal_workflow_step_results s on s.run_id = r.id
      where r.document_id = d.id and s.approver_id = auth.uid())
$$;

create or replace function app.my_closed_bulk_jobs() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct bulk_job_id), '{}') from public.inkseal_documents
  where bulk_job_id is not null and id = any ((select app.my_closed_agreements())::uuid[])
$$;
set check_function_bodies = on;
-- End of the functions.

alter policy personal on public.inkseal_bulk_recipients using (job_id <> all ((select app.my_closed_bulk_jobs())::uuid[]));
